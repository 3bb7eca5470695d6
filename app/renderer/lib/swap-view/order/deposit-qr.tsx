import { useEffect, useState } from "preact/hooks";
import { createLogger } from "../../logger.js";

const log = createLogger("swap");

/**
 * The QR code that pays a deposit. Use its text as its key, too: anyone who scans the code pays what it says,
 * so another text starts a new component, and an image that arrives late is dropped.
 */
export function DepositQr({ text }: { text: string }) {
  /** Undefined until the image is drawn, and "" if it can't be. */
  const [image, setImage] = useState<string | undefined>();
  const isDrawing = text !== "" && image === undefined;

  useEffect(() => {
    if (text) void drawQr(text).then(setImage);
  }, [text]);

  return (
    <figure class="qrFigure">
      <div id="extDepositQr" class={`qrWrap ${image ? "" : isDrawing ? "loading" : "empty"}`}>
        {image && <img src={image} alt="Deposit address QR code" />}
        {!image && !isDrawing && (text ? "QR unavailable" : "Awaiting address")}
      </div>
      <figcaption class="hint">Scan with your wallet</figcaption>
    </figure>
  );
}

async function drawQr(text: string): Promise<string> {
  try {
    const answer = await zano.walletQr(text);
    if (answer.ok) return answer.dataUrl;
    log.warn("no QR code for a deposit:", answer.error);
  } catch (error) {
    log.warn("no QR code for a deposit:", error);
  }
  return "";
}
