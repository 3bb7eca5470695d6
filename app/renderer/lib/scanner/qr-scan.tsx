// A button inside an address field that fills it from a QR code held up to the camera.
import { ScanQrCode } from "lucide-static";
import { render } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { readItem, writeItem } from "../page/page-storage.js";
import { fillFromCode, type GetScanTarget, takeCodes } from "../payment-request/code-field.js";
import { networkName } from "../payment-request/index.js";
import { Icon } from "../ui/icon.js";
import { renderDialog } from "../ui/show-dialog.js";
import type { FrameReader } from "./frame-reader.lazy.js";
import { loadFrameReader } from "./load-frame-reader.js";
import { ScannerDialog, type ScannerActions, type ScannerView } from "./scanner-dialog.js";

interface Scan {
  dialog: HTMLDialogElement;
  input: HTMLInputElement;
  getTarget: GetScanTarget;
  /** Aborted as soon as another attempt at a camera starts, or the scan ends. */
  attempt: AbortController;
  readFrame?: FrameReader;
}

const FRAME_INTERVAL_MS = 125;
const CAMERA_PREF_KEY = "qrScanCameraId";
/** Linux has no system setting for camera access. */
const CAN_OPEN_SETTINGS = /Macintosh|Windows/.test(navigator.userAgent);

const MESSAGES = {
  starting: "Starting the camera…",
  blocked:
    "Camera access is turned off for Zuderud Eviduv. Turn it on in your system's privacy settings, then try again.",
  noCamera: "No camera found. Connect a webcam, then try again.",
  inUse: "The camera is in use by another app. Close that app, then try again.",
  stopped: "The camera stopped. Check it's connected, then try again.",
  failed: "The camera couldn't start. Try again, or paste the address instead.",
};

/** What the names of a browser's camera errors mean. */
const PROBLEMS = new Map([
  ["NotAllowedError", MESSAGES.blocked],
  ["SecurityError", MESSAGES.blocked],
  ["NotFoundError", MESSAGES.noCamera],
  ["OverconstrainedError", MESSAGES.noCamera],
  ["NotReadableError", MESSAGES.inUse],
  ["AbortError", MESSAGES.inUse],
]);

const STARTING: ScannerView = {
  hint: "",
  message: MESSAGES.starting,
  canRetry: false,
  canOpenSettings: false,
  refusal: "",
  cameras: [],
  activeCamera: "",
};

const equipped = new WeakSet<HTMLInputElement>();
let openScan: Scan | null = null;
let view = STARTING;

const actions: ScannerActions = {
  retry: () => void (openScan && beginCamera(openScan)),
  openSettings: () => void zano.openCameraSettings().catch(() => {}),
  chooseCamera(id) {
    writeItem(CAMERA_PREF_KEY, id);
    if (openScan) void startCamera(openScan, { exact: id });
  },
};

interface ScanButtonProps {
  /** The field to fill, as if the user had typed. */
  getInput: () => HTMLInputElement;
  /** Called for each code, since the network of a swap's field depends on the form. */
  getTarget: GetScanTarget;
}

/** A field's scan button, which also makes the field accept pasted codes. */
export function ScanButton({ getInput, getTarget }: ScanButtonProps) {
  const latest = useRef(getTarget);
  latest.current = getTarget;
  useLayoutEffect(() => takeCodes(getInput(), () => latest.current()), []);
  return (
    <button
      class="qrScanBtn button compact"
      type="button"
      title="Scan a QR code"
      aria-label="Scan an address QR code with the camera"
      onClick={() => openScanner(getInput(), getTarget)}
    >
      <Icon of={ScanQrCode} />
    </button>
  );
}

/** Puts the button into a field of the page's static markup. */
export function attachQrScan(input: HTMLInputElement | null, getTarget: GetScanTarget): void {
  if (!input || equipped.has(input)) return;
  equipped.add(input);

  const host = document.createElement("span");
  render(<ScanButton getInput={() => input} getTarget={getTarget} />, host);
  const button = host.querySelector("button")!;
  button.toggleAttribute("data-busy-disable", input.hasAttribute("data-busy-disable"));

  const follow = () => {
    button.disabled = input.disabled || input.readOnly;
  };
  follow();
  new MutationObserver(follow).observe(input, { attributeFilter: ["disabled", "readonly"] });

  const box = getBox(input);
  box.classList.add("addrInputWrap", "hasQrScan");
  box.append(button);
}

function openScanner(input: HTMLInputElement, getTarget: GetScanTarget): void {
  if (openScan) return;
  const name = networkName(getTarget()?.network ?? "");
  const hint = `Hold the ${name ? `${name} ` : ""}address QR code up to the camera.`;
  const dialog = show({ ...STARTING, hint });
  const scan = { dialog, input, getTarget, attempt: new AbortController() };
  openScan = scan;
  // Runs however the dialog is closed.
  const end = () => {
    scan.attempt.abort();
    openScan = null;
    show(STARTING);
  };
  dialog.addEventListener("close", end, { once: true });
  dialog.showModal();
  void beginCamera(scan);
}

function show(change: Partial<ScannerView>): HTMLDialogElement {
  view = { ...view, ...change };
  return renderDialog(<ScannerDialog view={view} actions={actions} />, "qrScanDialog");
}

async function beginCamera(scan: Scan): Promise<void> {
  const signal = beginAttempt(scan);
  // Checked first, since a refused capture doesn't say whether the system's own setting is off.
  const access = await zano.cameraAccess().catch(() => null);
  if (signal.aborted) return;
  if (access?.ok && ["denied", "restricted"].includes(access.status)) {
    return showProblem(scan, MESSAGES.blocked, true);
  }
  const readFrame = scan.readFrame ?? (await loadFrameReader().catch(() => undefined));
  if (signal.aborted) return;
  if (!readFrame) return showProblem(scan, MESSAGES.failed);
  scan.readFrame = readFrame;

  // If the remembered camera is missing, any other will do.
  const remembered = readItem(CAMERA_PREF_KEY);
  await startCamera(scan, remembered ? { ideal: remembered } : undefined);
}

/** Starts a new attempt, which stops the previous one's camera. */
function beginAttempt(scan: Scan): AbortSignal {
  scan.attempt.abort();
  scan.attempt = new AbortController();
  show({ message: MESSAGES.starting, canOpenSettings: false, canRetry: false });
  return scan.attempt.signal;
}

function showProblem(scan: Scan, message: string, canOpenSettings = false): void {
  scan.attempt.abort();
  show({ message, canOpenSettings, canRetry: true, refusal: "" });
}

async function startCamera(scan: Scan, deviceId?: ConstrainDOMStringParameters): Promise<void> {
  const signal = beginAttempt(scan);
  let stream: MediaStream;
  try {
    stream = await navigator.mediaDevices.getUserMedia({
      video: { deviceId, width: { ideal: 1280 }, height: { ideal: 720 } },
    });
  } catch (error) {
    if (signal.aborted) return;
    const message = PROBLEMS.get((error as Error).name) ?? MESSAGES.failed;
    return showProblem(scan, message, message === MESSAGES.blocked && CAN_OPEN_SETTINGS);
  }
  const track = stream.getVideoTracks()[0]!;
  if (signal.aborted) return track.stop();

  const video = scan.dialog.querySelector("video")!;
  signal.addEventListener("abort", () => {
    track.stop();
    video.srcObject = null;
  });
  track.addEventListener("ended", () => showProblem(scan, MESSAGES.stopped), { signal });
  video.srcObject = stream;
  // If this fails, there is no picture to read yet, but a later frame may have one.
  await video.play().catch(() => {});
  if (signal.aborted) return;
  show({ message: "" });
  void listCameras(track, signal);
  scanSoon(scan, video, signal);
}

async function listCameras(active: MediaStreamTrack, signal: AbortSignal): Promise<void> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  if (signal.aborted) return;
  const cameras = devices
    .filter(({ kind }) => kind === "videoinput")
    .map(({ deviceId, label }, index) => ({ id: deviceId, label: label || `Camera ${index + 1}` }));
  show({ cameras, activeCamera: active.getSettings().deviceId });
}

function scanSoon(scan: Scan, video: HTMLVideoElement, signal: AbortSignal): void {
  setTimeout(() => {
    if (signal.aborted) return;
    const text = scan.readFrame!(video);
    if (!text || !accept(scan, text)) scanSoon(scan, video, signal);
  }, FRAME_INTERVAL_MS);
}

/** Returns whether the code fits the field. If not, the reason is shown while scanning goes on. */
function accept({ dialog, input, getTarget }: Scan, text: string): boolean {
  const refusal = fillFromCode(input, text, getTarget());
  if (refusal) {
    show({ refusal });
    return false;
  }
  dialog.close();
  input.focus();
  return true;
}

/** The box around the field that holds its buttons. */
function getBox(input: HTMLInputElement): HTMLElement {
  const parent = input.parentElement;
  if (parent?.matches(".addrInputWrap, .input")) return parent;
  const box = document.createElement("div");
  box.className = "input";
  input.replaceWith(box);
  box.append(input);
  return box;
}
