import {
  ArrowLeft,
  ChevronRight,
  FolderOpen,
  KeyRound,
  Settings,
  WalletMinimal,
} from "lucide-static";
import type { ComponentChildren } from "preact";
import { Icon } from "../ui/icon.js";

interface WelcomeAction {
  /** The id of the button. */
  id: string;
  icon: string;
  label: string;
}

const ACTIONS: WelcomeAction[] = [
  { id: "btnWelcomeCreate", icon: WalletMinimal, label: "Create New Wallet" },
  { id: "btnWelcomeRestore", icon: KeyRound, label: "Restore From Backup" },
];
const REVEAL = { id: "btnWelcomeRevealFolder", icon: FolderOpen, label: "Reveal Wallet Folder" };

interface WelcomeViewProps {
  /** The subtitle for a user without wallets. */
  text: string;
  /** Ways to get to a wallet that only this network has. */
  ownActions?: WelcomeAction[];
  /** Notices that come before everything else. */
  children?: ComponentChildren;
}

/** Shown while no wallet is open: lists the user's wallets, or offers ways to get a first one. */
export function WelcomeView({ text, ownActions = [], children }: WelcomeViewProps) {
  return (
    <section id="welcomeView" class="view formView hidden">
      <div class="welcomeBar">
        <button id="welcomeBack" class="button outline" type="button" data-busy-disable>
          <Icon of={ArrowLeft} />
          Back
        </button>
        <header>
          <h1 id="welcomeHeading">Welcome to Zuderud Eviduv</h1>
          <p id="welcomeSubtitle" class="muted">
            {text}
          </p>
        </header>
        <button id="btnWelcomeSettings" class="button outline" type="button" data-busy-disable>
          <Icon of={Settings} />
          Settings
        </button>
      </div>
      <p id="welcomeNote" class="error" role="alert" hidden />
      {children}
      <div id="welcomeWalletList" role="group" aria-label="Your wallets by network" hidden />
      <div id="welcomeActions" class="card">
        {[...ACTIONS, ...ownActions, REVEAL].map(({ id, icon, label }) => (
          <button id={id} class="row" type="button" data-busy-disable>
            <span class="disc">
              <Icon of={icon} />
            </span>
            <span class="rowText">{label}</span>
            <Icon of={ChevronRight} />
          </button>
        ))}
      </div>
    </section>
  );
}
