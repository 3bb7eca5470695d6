/*
 * Draws the scanner's dialog purely from the view it is given and keeps no state of its own. The
 * scan merges each change into the view and renders again, while clicks and the camera choice go
 * back through the actions. An empty message means that the picture is live: it sets `data-live`
 * and hides the message block.
 */
import { Camera } from "lucide-static";
import { Dialog } from "../ui/dialog.js";
import { Icon } from "../ui/icon.js";

export interface ScannerView {
  hint: string;
  /** Shown instead of the picture: what the scanner is waiting for, or why it can't go on. */
  message: string;
  canRetry: boolean;
  /**
   * The button sits inside the message block, so it can only be seen while `message` isn't empty.
   */
  canOpenSettings: boolean;
  /** Why the code in front of the camera doesn't fit. */
  refusal: string;
  /**
   * Filled once a camera runs. The picker stays hidden below two entries, since one camera leaves
   * nothing to choose.
   */
  cameras: { id: string; label: string }[];
  activeCamera?: string;
}

export interface ScannerActions {
  /**
   * Starts again from the check of camera access, but keeps a frame reader that has already
   * loaded.
   */
  retry: () => void;
  openSettings: () => void;
  /**
   * The id is remembered for later scans, and the running camera is stopped before the chosen one
   * starts.
   */
  chooseCamera: (id: string) => void;
}

interface ScannerDialogProps {
  view: ScannerView;
  actions: ScannerActions;
}

/** The scan itself puts the camera's picture into the video element. */
export function ScannerDialog({ view, actions }: ScannerDialogProps) {
  return (
    <Dialog
      id="qrScanDialog"
      title="Scan a QR code"
      text={view.hint}
      actions={
        <>
          <button class="button">Cancel</button>
          {view.canRetry && (
            <button class="button primary" type="button" onClick={actions.retry}>
              Try again
            </button>
          )}
        </>
      }
    >
      <div class="scanViewport" data-live={view.message ? undefined : ""}>
        <video muted playsInline aria-label="Camera preview" />
        <div class="scanFrame" />
        <div class="scanMessage" hidden={!view.message}>
          <Icon of={Camera} />
          <p>{view.message}</p>
          {view.canOpenSettings && (
            <button class="button outline compact" type="button" onClick={actions.openSettings}>
              Open camera settings
            </button>
          )}
        </div>
      </div>
      <p class="scanStatus" role="status" data-tone={view.refusal ? "warn" : undefined}>
        {view.refusal}
      </p>
      <div class="field" hidden={view.cameras.length < 2}>
        <label for="qrScanCamera">Camera</label>
        <div class="input">
          <select
            id="qrScanCamera"
            value={view.activeCamera}
            onChange={({ currentTarget }) => actions.chooseCamera(currentTarget.value)}
          >
            {view.cameras.map(({ id, label }) => (
              <option value={id}>{label}</option>
            ))}
          </select>
        </div>
      </div>
    </Dialog>
  );
}
