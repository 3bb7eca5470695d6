// Describes what the wallet program does while it starts, judging by its output.

type Milestone = string | ((output: string) => string);

/** The first match counts, wherever the words appear in the output. */
const MILESTONES: [words: string, milestone: Milestone][] = [
  ["wallet is getting fully resynced", "Wallet resyncing…"],
  ["detaching blockchain", "Wallet resyncing…"],
  ["loading wallet", "Loading wallet…"],
  ["initializing wallet", "Initializing wallet…"],
  [
    "starting in rpc server mode",
    (output) => {
      const address = /(?:bind|listening|rpc).{0,200}?((?:\d{1,3}\.){3}\d{1,3}:\d+)/i.exec(
        output,
      )?.[1];
      return `Starting RPC on ${address ?? "127.0.0.1"}…`;
    },
  ],
  [
    "daemon address",
    (output) => `Connecting to ${/daemon\s+address[:\s]+(\S+)/i.exec(output)?.[1] ?? "daemon"}…`,
  ],
];

/** Returns null while the program hasn't printed anything. */
export function parseSimplewalletMilestone(stdoutTail = "", stderrTail = ""): string | null {
  const output = `${stdoutTail}\n${stderrTail}`;
  if (!output.trim()) return null;
  const text = output.toLowerCase();
  const milestone = MILESTONES.find(([words]) => text.includes(words))?.[1] ?? "Initializing…";
  return typeof milestone === "string" ? milestone : milestone(output);
}
