/** The gas of one approval, if no node can estimate it. */
export const GAS_FALLBACK_APPROVE = 70_000;
export const GAS_FALLBACK_DEPOSIT = 400_000;
