import { useEffect, useState } from "preact/hooks";
import { createLogger } from "../../logger.js";

const log = createLogger("swap");

/**
 * The code that pays a deposit. Its text is its key as well: whoever scans the code pays what it holds, so
 * another text starts a new one, and an image that comes late has nowhere to go.
 */
export function DepositQr({ text }: { text: string }) {
  /** Undefined until it is drawn, and "" when it can't be. */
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
