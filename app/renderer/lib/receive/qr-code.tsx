// A QR code that a page keeps up to date. People who scan it pay what it contains, so it must never
// show anything but the latest request.
import { assetUrl } from "../page/asset-url.js";

interface QrFigureProps {
  /** The id of the frame around the code and the logo in its centre. */
  id: string;
  imageId?: string;
  /** Describes the code for screen readers. */
  alt: string;
  /** The logo in the centre: a file in the pages' assets. */
  logo: string;
  logoId?: string;
  captionId: string;
  caption: string;
}

export function QrFigure(props: QrFigureProps) {
  const { id, imageId, alt, logo, logoId, captionId, caption } = props;
  return (
    <figure class="qrFigure">
      <div id={id} class="qrWrap">
        <img id={imageId} class="qrImg" alt={alt} />
        <img id={logoId} src={assetUrl(logo)} alt="" />
      </div>
      <figcaption id={captionId} class="muted">
        {caption}
      </figcaption>
    </figure>
  );
}

export function createQrCode(frame: HTMLElement) {
  const image = frame.querySelector<HTMLImageElement>(".qrImg")!;
  let requests = 0;

  function setLoading(isLoading: boolean): void {
    frame.classList.toggle("loading", isLoading);
  }

  async function renderReceiveQr(text: string): Promise<void> {
    const request = ++requests;
    setLoading(text !== "");
    const answer = text ? await zano.walletQr(text).catch(() => null) : null;
    if (request !== requests) return;
    if (answer?.ok) image.src = answer.dataUrl;
    else image.removeAttribute("src");
    setLoading(false);
  }

  return { renderReceiveQr, setLoading };
}
