const TAGLINES = [
  "Your Keys, Your Money.",
  "Quiet Money.",
  "Nobody Else’s Business.",
  "Balances Nobody Sees.",
  "Spend Without Onlookers.",
  "Dollars That Keep Secrets.",
  "Confidential Every Time.",
  "Digital Cash, Kept Private.",
  "Privacy Comes Standard.",
  "Hold Your Own.",
  "Money Without Witnesses.",
];

export function applyRandomTagline(element: Element): void {
  element.textContent = TAGLINES[Math.floor(Math.random() * TAGLINES.length)]!;
}
