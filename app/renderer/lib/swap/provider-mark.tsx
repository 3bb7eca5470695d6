import { providerMeta } from "./provider-names.js";

/** The picture of a swap service, or its letters. It needs no alternative text, because the name is beside it. */
export function ProviderMark({ provider }: { provider: string }) {
  const { icon, mono, color } = providerMeta(provider);
  if (icon) return <img class="coin" src={icon} alt="" />;
  return (
    <span class="coin providerMark" style={{ "--provider": color }} aria-hidden="true">
      {mono}
    </span>
  );
}
