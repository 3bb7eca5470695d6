// Clears fields with seeds and passwords as soon as their view is left, since nothing asks for a
// password on the way back to these forms.

/** An element, or the id of one that the page may not have. */
export type SecretField = string | Element;

function clearSecretFields(fields: readonly SecretField[]): void {
  for (const field of fields) {
    const element = typeof field === "string" ? document.getElementById(field) : field;
    if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
      element.value = "";
    } else {
      element?.replaceChildren();
    }
  }
}

/** `byView` names the fields that hold a secret while their view is in use. */
export function createSecretForms(byView: Readonly<Record<string, readonly SecretField[]>>) {
  const forms = new Map(Object.entries(byView).map(([view, fields]) => [view, [...fields]]));

  function clearAll(): void {
    for (const fields of forms.values()) clearSecretFields(fields);
  }
  addEventListener("pagehide", clearAll);

  return {
    /** Adds a field that the page has created later. */
    add(view: string, field: SecretField | null): void {
      if (field) forms.set(view, [...(forms.get(view) ?? []), field]);
    },
    clear(view: string): void {
      clearSecretFields(forms.get(view) ?? []);
    },
    clearAll,
    viewShown(view: string): void {
      for (const [other, fields] of forms) if (other !== view) clearSecretFields(fields);
    },
  };
}
