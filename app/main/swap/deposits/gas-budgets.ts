/** For one approval, when no node can say how much it needs. */
export const GAS_FALLBACK_APPROVE = 70_000;
export const GAS_FALLBACK_DEPOSIT = 400_000;
