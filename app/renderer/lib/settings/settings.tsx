import { ChevronRight } from "lucide-static";
import type { ComponentChildren } from "preact";
import { Icon } from "../ui/icon.js";

interface SettingsRowProps {
  title: ComponentChildren;
  /** What the setting does, in a sentence or two. */
  text?: ComponentChildren;
  /** The id of the line that shows the outcome of a choice in this row: see `sayInRow`. */
  noteId?: string;
  /** The controls at the row's end. */
  children?: ComponentChildren;
}

export function SettingsRow({ title, text, noteId, children }: SettingsRowProps) {
  return (
    <div class="row settingsRow">
      <div class="rowText">
        <h2>{title}</h2>
        {text && <p>{text}</p>}
        {noteId && <p id={noteId} class="settingsRowNote" role="status" hidden />}
      </div>
      {children}
    </div>
  );
}

interface ControlRowProps extends SettingsRowProps {
  /** The id of the row's control. */
  id: string;
  title: string;
}

interface SwitchRowProps extends ControlRowProps {
  /** Disables the switch while the page is busy. */
  isHeldWhileBusy?: boolean;
}

/** A setting that is on or off. Additional controls go before the switch. */
export function SwitchRow({ id, title, isHeldWhileBusy, children, ...row }: SwitchRowProps) {
  return (
    <SettingsRow title={<label for={id}>{title}</label>} {...row}>
      {children}
      <input
        id={id}
        class="switch"
        type="checkbox"
        role="switch"
        data-busy-disable={isHeldWhileBusy}
      />
    </SettingsRow>
  );
}

/** A setting with a dropdown, which the page fills with `showDropdown`. */
export function SelectRow({ id, title, children, ...row }: ControlRowProps) {
  return (
    <SettingsRow title={title} {...row}>
      {children}
      <div id={id} class="assetDropdownWrapper" role="group" aria-label={title} />
    </SettingsRow>
  );
}

interface ActionRowProps {
  id: string;
  title: string;
  text: ComponentChildren;
  /** The id of a tag after the title, which is hidden while empty. */
  tagId?: string;
  /** The id of the line that shows why the action failed: see `sayInRow`. */
  noteId?: string;
  /** Disables the row while the page is busy. */
  isHeldWhileBusy?: boolean;
}

/** A row that is one big button. */
export function ActionRow({ id, title, text, tagId, noteId, isHeldWhileBusy }: ActionRowProps) {
  return (
    <button id={id} class="row settingsRow" type="button" data-busy-disable={isHeldWhileBusy}>
      <span class="rowText">
        <span class="rowTitle">
          {title}
          {tagId && <span id={tagId} class="chip" />}
        </span>
        <span class="rowExplanation">{text}</span>
        {noteId && <span id={noteId} class="rowExplanation settingsRowNote" role="alert" hidden />}
      </span>
      <Icon of={ChevronRight} />
    </button>
  );
}

interface SettingsTab {
  /** The tab's key, used as `data-tab` of the tab and its panel. */
  tab: string;
  label: string;
  content: ComponentChildren;
}

/** The first tab is open at first. */
export function SettingsTabs({ tabs }: { tabs: SettingsTab[] }) {
  return (
    <>
      <div class="settingsTabs" role="tablist" aria-label="Settings">
        {tabs.map(({ tab, label }, index) => (
          <button
            id={`${tab}SettingsTab`}
            class={index ? "settingsTab" : "settingsTab active"}
            type="button"
            role="tab"
            data-tab={tab}
            aria-selected={!index}
            aria-controls={`${tab}SettingsPanel`}
          >
            {label}
          </button>
        ))}
      </div>
      {tabs.map(({ tab, content }, index) => (
        <div
          id={`${tab}SettingsPanel`}
          class="settingsTabPanel"
          role="tabpanel"
          data-tab={tab}
          aria-labelledby={`${tab}SettingsTab`}
          hidden={index > 0}
        >
          {content}
        </div>
      ))}
    </>
  );
}
