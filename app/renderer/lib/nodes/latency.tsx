import type { NodeProbe } from "./known-nodes.js";

const OK_BELOW_MS = 400;

interface LatencyProps {
  /** Undefined until the node has responded. */
  probe?: NodeProbe;
  /** What an outdated node lacks. */
  outdatedText?: string;
}

/** How fast a node answers, as a badge. */
export function Latency({ probe, outdatedText }: LatencyProps) {
  if (!probe) return <span class="nodeLatency">…</span>;
  if (!probe.ok) {
    return (
      <span class="nodeLatency bad" title={probe.outdated ? outdatedText : undefined}>
        {probe.outdated ? "outdated" : "unreachable"}
      </span>
    );
  }
  const ms = Math.round(probe.latencyMs);
  return (
    <span class={ms < OK_BELOW_MS ? "nodeLatency ok" : "nodeLatency slow"}>
      {ms < 1000 ? `${ms} ms` : `${(ms / 1000).toFixed(1)} s`}
    </span>
  );
}
