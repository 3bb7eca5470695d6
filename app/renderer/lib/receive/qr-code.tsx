// A QR code that a page keeps up to date. Whoever scans it pays what it holds, so it never holds anything
// but what was asked for last.
import { assetUrl } from "../page/asset-url.js";

interface QrFigureProps {
  /** Of the frame around the code and the mark in its centre. */
  id: string;
  imageId?: string;
  /** Says what the code is for to those who don't see it. */
  alt: string;
  /** The mark in the centre: a file in the pages' assets. */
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
