// Lets the user choose a node inside the unlock prompt: no wallet opens without a node that answers, and the
// prompt covers the way to Settings.
import { render } from "preact";
import { useEffect, useState } from "preact/hooks";
import type { KnownNode, NodeProbe } from "../../lib/nodes/known-nodes.js";
import { Latency } from "../../lib/nodes/latency.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { saveConfiguration } from "../../lib/page/configuration.js";
import { $, setText } from "../../lib/ui/dom.js";
import { TextField } from "../../lib/ui/fields.js";
import { prewarmMoneroBackend } from "../backend/start.js";
import { knownNodes } from "../nodes/known-nodes.js";
import { readNodeAddress } from "../nodes/node-address.js";
import { forgetDaemonProbe } from "../nodes/node-probe.js";

/**
 * Keyed by node address. An address without an entry hasn't answered yet, which differs from an
 * entry whose `ok` is false.
 */
type Probes = ReadonlyMap<string, NodeProbe>;

const { nodes, probeNode } = knownNodes;
const getPanel = () => $("unlockNodePicker");
const isOpen = () => !getPanel().hidden;

interface PickerOptions {
  /** Called after every choice that was saved. */
  onPicked: () => void;
  unlockSilently: (progress: string) => Promise<boolean>;
}

/**
 * Unset until `init` has run. `finish` reads it, so `init` must come before the picker can be
 * opened.
 */
let options: PickerOptions;

export const unlockNodePicker = {
  init(given: PickerOptions): void {
    options = given;
    $("btnUnlockChangeNode").addEventListener("click", () => {
      if (isOpen()) close();
      else open();
    });
  },
  open,
  close,
};

/** Probes every node again. */
function open(): void {
  // Closing first unmounts a picker that is already shown. Rendering over it would keep its state,
  // and its effect, which runs once per mount, wouldn't probe the nodes again.
  close();
  setOpen(true);
  render(<NodePicker onSaved={finish} />, getPanel());
}

/** Answers that arrive later are ignored. */
function close(): void {
  // Unmounting also drops the picker's state: a typed address, an error and the answers so far.
  render(null, getPanel());
  setOpen(false);
}

function setOpen(isShown: boolean): void {
  getPanel().hidden = !isShown;
  $("btnUnlockChangeNode").ariaExpanded = String(isShown);
}

/** Returns to the password. A running attempt continues with the node that it began with. */
function finish(address: string): void {
  // `findSilentNode` accepts an answer that is up to 20 seconds old, and that one may be about the
  // former node. So it has to go before the unlocking below begins.
  forgetDaemonProbe();
  // Runs even if the prompt has been closed, because the choice is saved by then and a node marked
  // as silent no longer matters.
  options.onPicked();
  // The prompt may have been closed meanwhile.
  if (!isOpen()) return;
  close();
  const field = $<HTMLInputElement>("unlockPassword");
  // The disabled button is the sign that an attempt is running. Read it before `unlockSilently` is
  // called below, which may start one.
  const isUnlocking = $<HTMLButtonElement>("btnUnlock").disabled;
  const next = field.value ? "Click Ok to unlock." : "Enter your wallet password to unlock.";
  const change = `Node changed to ${address}.`;
  // During an attempt the second sentence is left out, and `trim` removes the space that stays
  // behind: "Node changed to host:port." Otherwise, the text goes on with what to do next, which
  // depends on whether a password is in the field.
  setText($("unlockLog"), `${change} ${isUnlocking ? "" : next}`.trim());
  $("unlockLog").classList.remove("error");
  field.focus();
  // The running attempt isn't joined by a second one. The user can start another when it ends.
  if (isUnlocking) return;
  prewarmMoneroBackend();
  void options.unlockSilently(`${change} Unlocking automatically…`);
}

function NodePicker({ onSaved }: { onSaved: (address: string) => void }) {
  const [current, setCurrent] = useState("");
  const [typed, setTyped] = useState("");
  const [probes, setProbes] = useState<Probes>(new Map());
  const [problem, setProblem] = useState("");
  const [isSaving, setSaving] = useState(false);
  // Worked out again at each render, so it follows the answers without a state of its own.
  const fastest = findFastest(probes);

  useEffect(() => {
    void readNodeAddress().then((address) => {
      setCurrent(address);
      // A node outside the list has no row that could show it as selected, so its address appears
      // in the custom field instead.
      if (!nodes.some((node) => node.address === address)) setTyped(address);
    });
    // The probes run side by side, so a slow node doesn't hold up the others' rows.
    for (const { address } of nodes) {
      void probeNode(address).then((probe) => {
        // Several answers may arrive before the next render, so each builds on the latest map and
        // not on the one this effect saw. The map is copied because setting the same object again
        // wouldn't cause a render.
        setProbes((known) => new Map(known).set(address, probe));
      });
    }
  }, []);

  async function pick(address: string): Promise<void> {
    // `pickTyped` trims the field, so one with only spaces ends here as well, before anything is
    // saved.
    if (!address) {
      setProblem("Enter a node address, for example host:port.");
      return $("unlockCustomNode").focus();
    }
    // Makes the whole picker inert, so that no second choice can be saved while this one is under
    // way.
    setSaving(true);
    setProblem("");
    try {
      // Otherwise, the next start would replace this node with the fastest one.
      await saveConfiguration({ monero: { daemonAddress: address, autoSelectNode: false } });
      onSaved(address);
    } catch (error) {
      setProblem((error as Error).message || "Couldn't save that node.");
      // Needed only after a failure. After a success, `finish` unmounts the picker, unless it was
      // closed before.
      setSaving(false);
    }
  }
  const pickTyped = () => void pick(typed.trim());

  return (
    <div inert={isSaving}>
      <p>
        Network node <span class="hint">Pick one that responds</span>
      </p>
      {nodes.map((node) => (
        <NodeRow
          key={node.address}
          node={node}
          isCurrent={node.address === current}
          isFastest={node.address === fastest}
          probe={probes.get(node.address)}
          onPick={() => void pick(node.address)}
        />
      ))}
      <TextField
        id="unlockCustomNode"
        label="Custom node address"
        class="mono"
        placeholder="host:port"
        value={typed}
        onInput={({ currentTarget }) => setTyped(currentTarget.value)}
        onKeyDown={({ key }) => {
          if (key === "Enter") pickTyped();
        }}
        actions={
          <button class="button compact" type="button" onClick={pickTyped}>
            Use
          </button>
        }
      />
      <p class="error" role="alert">
        {problem}
      </p>
    </div>
  );
}

interface NodeRowProps {
  node: KnownNode;
  isCurrent: boolean;
  isFastest: boolean;
  /**
   * Undefined until the node has answered.
   */
  probe?: NodeProbe;
  onPick: () => void;
}

function NodeRow({ node, isCurrent, isFastest, probe, onPick }: NodeRowProps) {
  return (
    <button
      class={isCurrent ? "assetOption selected" : "assetOption"}
      type="button"
      aria-current={isCurrent}
      onClick={onPick}
    >
      {node.flag && <img src={assetUrl(`flags/${node.flag}.svg`)} alt="" title={node.country} />}
      <span class="assetOptionLabel">
        {node.label}
        <span class="hint">{node.address}</span>
      </span>
      {isFastest && <span class="chip accent">Fastest</span>}
      <Latency probe={probe} />
      <span class="assetOptionRadio" />
    </button>
  );
}

/** Waits until all nodes have answered, so that the mark doesn't jump. A single node isn't marked. */
function findFastest(probes: Probes): string | undefined {
  // A failed probe has an entry too and counts as an answer. With 5 nodes and 4 entries there is
  // no mark yet; the fifth entry, good or bad, settles it. From here on each node has an entry,
  // which the `!` below relies on.
  if (probes.size < nodes.length) return undefined;
  const alive = nodes.filter(({ address }) => probes.get(address)!.ok);
  // Rounded to whole milliseconds, so 79.6 and 80.4 are a tie. The sort is stable, so the node
  // that stands first in the list then gets the mark.
  const latency = ({ address }: KnownNode) => Math.round(probes.get(address)!.latencyMs);
  return alive.length > 1
    ? alive.toSorted((a, b) => latency(a) - latency(b))[0]!.address
    : undefined;
}
