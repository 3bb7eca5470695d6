/** For one approval, if no node can estimate its gas. */
export const GAS_FALLBACK_APPROVE = 70_000;
export const GAS_FALLBACK_DEPOSIT = 400_000;
