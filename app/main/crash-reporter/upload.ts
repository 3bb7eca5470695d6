const UPLOAD_TIMEOUT_MS = 8000;
const UPLOAD_QUEUE_MAX = 50;

/** Posts entries one at a time. One that fails is dropped: the file on disk has it. */
export function createUploader(userAgent: string) {
  const waiting: string[] = [];
  let url: string | undefined;
  let sending = false;

  async function post(address: string, entry: string): Promise<void> {
    const response = await fetch(address, {
      method: "POST",
      headers: { "content-type": "application/json", "user-agent": userAgent },
      body: entry,
      redirect: "manual",
      signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
    });
    await response.body?.cancel();
  }

  async function sendAll(): Promise<void> {
    sending = true;
    for (let entry = waiting.shift(); entry && url; entry = waiting.shift()) {
      await post(url, entry).catch(() => {});
    }
    sending = false;
  }

  return {
    /** Anything but a web address turns the upload off. */
    setUrl(value: unknown): void {
      const parsed = typeof value === "string" && URL.canParse(value) ? new URL(value) : undefined;
      url = parsed && /^https?:$/.test(parsed.protocol) ? parsed.href : undefined;
    },
    queue(entry: string): void {
      if (!url) return;
      if (waiting.length === UPLOAD_QUEUE_MAX) waiting.shift();
      waiting.push(entry);
      if (!sending) void sendAll();
    },
  };
}
