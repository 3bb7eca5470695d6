// Looks after the copies that earlier runs of the application have left.
import path from "node:path";
import { isAlive } from "../../atomic-file.js";
import { listProcesses } from "../../wallet-program/left-behind.js";
import {
  deleteCopy,
  findOwnFile,
  finishSave,
  isNewer,
  listCopies,
  type Origin,
  readOrigin,
} from "./copies.js";
import { saveCopy } from "./save-copy.js";
import { isInUse } from "./working-copy.js";

/** A program may still be saving its wallet. */
const AGAIN_MS = 60_000;

/** Keeps wallets whose file was deleted or replaced, and deletes copies that are of no use any more. */
export async function settleLeftCopies(program: string): Promise<void> {
  const copies = listCopies();
  if (!copies.length) return;
  const processes = await listProcesses(program);
  const isFree = (copy: string) => {
    const name = path.basename(path.dirname(copy));
    const hasOwner = isInUse(copy) || isAlive(parseInt(name));
    return !hasOwner && !processes.some(({ command }) => command.includes(name));
  };
  const free = copies.filter(isFree);
  for (const file of free) {
    const origin = readOrigin(file);
    const isOver = !origin || (await settle(file, origin).catch(() => false));
    if (isOver) await deleteCopy(file);
  }
  const again = () => void settleLeftCopies(program);
  if (free.length < copies.length) setTimeout(again, AGAIN_MS).unref();
}

/** Returns false if the next unlock goes on with the copy, perhaps when its drive is connected again. */
async function settle(file: string, origin: Origin): Promise<boolean> {
  finishSave(file);
  const copy = { file, origin };
  const own = findOwnFile(origin);
  return own ? !(await isNewer(copy, own)) : saveCopy(copy, { isLast: true });
}
