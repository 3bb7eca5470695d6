const LOG_CAP_CHARS = 256 * 1024;
/** The length after trimming: well below the cap, so that not every new line trims again. */
const LOG_KEPT_CHARS = 0.75 * LOG_CAP_CHARS;

/** A line takes the colour of the first pattern that it matches. */
const LINE_COLOURS: [RegExp, colour: string][] = [
  [/\berror\b|fatal|EACCES|ENOENT|EPERM/i, "var(--bad)"],
  [/\bwarn(ing)?\b/i, "var(--warning)"],
  [/\bstarting\b|started|generating|restoring/i, "var(--good)"],
  [/simplewallet:|RPC|127\.0\.0\.1/, "var(--accent-text)"],
  [/exit code|stopped|stop requested/i, "var(--muted)"],
];

let tailWatcher: ResizeObserver | undefined;

/** Adds lines to a panel that shows a program's output, and scrolls to the last one. */
export function appendLog(panel: HTMLElement | null, entry: string | object): void {
  if (!panel) return;
  const added = typeof entry === "string" ? entry : JSON.stringify(entry, null, 2);
  const text = panel.hasChildNodes() ? `${panel.textContent}\n${added}` : added;
  const kept = trim(text);
  const isTrimmed = kept !== text;
  if (isTrimmed) panel.replaceChildren();
  for (const line of (isTrimmed ? kept : added).split("\n")) {
    if (panel.hasChildNodes()) panel.append("\n");
    panel.append(makeLine(line));
  }

  scrollToTail(panel);
  // In a hidden tab a long scan would otherwise move the page with each of its thousands of lines.
  if (panel.offsetParent) panel.scrollIntoView({ behavior: "smooth", block: "nearest" });
}

/** Drops the oldest lines of a text that is too long, whole lines where possible. */
function trim(text: string): string {
  if (text.length <= LOG_CAP_CHARS) return text;
  const cut = text.length - LOG_KEPT_CHARS;
  const lineBreak = text.indexOf("\n", cut);
  return text.slice(lineBreak < 0 ? cut : lineBreak + 1);
}

function makeLine(text: string): Node | string {
  const colour = LINE_COLOURS.find(([pattern]) => pattern.test(text))?.[1];
  if (!colour) return text;
  const line = document.createElement("span");
  line.style.color = colour;
  line.textContent = text;
  return line;
}

/** Scrolls to the last line as soon as the panel is visible: in a hidden tab it can't scroll. */
function scrollToTail(panel: HTMLElement): void {
  tailWatcher ??= new ResizeObserver((entries, watcher) => {
    for (const { target } of entries) {
      if (!target.clientHeight) continue;
      target.scrollTop = target.scrollHeight;
      watcher.unobserve(target);
    }
  });
  tailWatcher.observe(panel);
}
