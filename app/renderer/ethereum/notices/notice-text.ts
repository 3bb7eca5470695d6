// The texts for news about a transaction that the wallet had stopped sending.
import type { TxNotice } from "../../../contract/records/ethereum.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { formatUnitsAtomic } from "../amounts.js";

interface NoticeText {
  title: string;
  lines: string[];
}

/** What the user was told before, unless that was that the wallet had stopped sending it. */
const TOLD: Partial<Record<NonNullable<TxNotice["after"]>, string>> = {
  replaced: "The wallet had reported that another transaction took its place.",
  found: "The wallet had shown it as Pending again.",
  confirmed: "The wallet had shown it as confirmed.",
  failed: "The wallet had shown it as failed.",
};

export function txNoticeText(notice: TxNotice): NoticeText {
  const { kind, after, reason = "", by, wasRepeated, wasShown } = notice;
  const isCall = notice.txKind === "call";
  const what = isCall ? "Transaction" : "Payment";
  const verb = isCall ? "start" : "send";
  const subject = describeSubject(notice);
  const checkFirst = `Check your history before you ${verb} it again.`;
  const told = (after && TOLD[after]) ?? "The wallet had stopped sending it and told you so.";

  switch (kind) {
    case "replaced": {
      if (by !== "stopped") {
        return {
          title: `${what} replaced`,
          lines: [
            `Another transaction from this account has taken the place of your ${subject}.`,
            `It may have been the same ${what.toLowerCase()} with another network fee. ${checkFirst}`,
          ],
        };
      }
      const first = `Your ${subject} was not made, and it can no longer go through: another transaction from this account, which the wallet had stopped sending, went through after all and took its place.`;
      return after === "unsent" || after === "stopped"
        ? {
            title: `${what} can no longer go through`,
            lines: [first, `The wallet had stopped sending it. ${checkFirst}`],
          }
        : { title: `${what} not made`, lines: [first, checkFirst] };
    }
    case "confirmed": {
      const outcome = after ? "went through after all" : "went through";
      const otherFee = wasRepeated
        ? " Another wallet with the same recovery phrase had changed its network fee."
        : "";
      return {
        title: `${what} ${outcome}`,
        lines: [
          `Your ${subject} ${outcome}: the network has confirmed it.${otherFee}`,
          `${after ? `${told} ` : ""}Do not ${verb} it again.`,
        ],
      };
    }
    case "found":
      return {
        title: `${what} reached the network after all`,
        lines: [
          `Your ${subject} reached the network after all. It shows as Pending in your history again.`,
          `${told} Do not ${verb} it again.`,
        ],
      };
    case "failed":
      return {
        title: `${what} failed on the network`,
        lines: [
          `Your ${subject} was included in a block after all, and failed there. Nothing was transferred by it, and its network fee was charged.`,
          told,
        ],
      };
    case "unsent":
      return {
        title: `${what} not sent`,
        lines: [
          `Your ${subject} was not sent.`,
          reason.trim()
            ? `An Ethereum node refused it (${reason.trim()}).`
            : "No Ethereum endpoint has it.",
          `The wallet has stopped sending it, and this account can send again. If you still want it made, ${verb} it again.`,
        ],
      };
    case "stopped":
      return {
        title: `${what} not confirmed`,
        lines: [
          after === "found" || wasShown
            ? `Your ${subject} showed as Pending${after ? " again" : ""}, but the wallet can no longer find it on the network, and it has not been confirmed.`
            : `The wallet could not confirm that your ${subject} reached the network, and has stopped sending it.`,
          "It may still appear in your history. The next transaction you send from this account takes its place, so only one of the two can go through. Transactions that you sent after it wait until then.",
          "Check your history before you send it again.",
        ],
      };
    default:
      // The notice may come from a newer version that used the same wallet file.
      return {
        title: `About a ${what.toLowerCase()}`,
        lines: [`The wallet has news about your ${subject}. Check your history for its status.`],
      };
  }
}

function describeSubject({
  txKind,
  label = "",
  amountAtomic,
  decimals,
  symbol,
  to,
}: TxNotice): string {
  if (txKind === "call") {
    return label.trim() ? `"${label.trim()}" transaction` : "contract transaction";
  }
  const recipient = to || "an address this wallet no longer has on record";
  const amount = groupThousands(formatUnitsAtomic(amountAtomic, decimals));
  return `payment of ${amount} ${symbol} to ${recipient}`;
}
