// Payments that were planned and shown to the user, who has yet to confirm them: exactly what was shown is signed.
import { randomUUID } from "node:crypto";

/** Fees and coins change, so a plan that was left alone is made anew. */
const PLAN_TTL_MS = 120_000;

export function createHeldPlans<Plan>() {
  const plans = new Map<string, { plan: Plan; heldAt: number }>();
  /** Also when the clock was set back meanwhile. */
  const isExpired = ({ heldAt }: { heldAt: number }) => Math.abs(Date.now() - heldAt) > PLAN_TTL_MS;

  return {
    /** Answers the id by which the plan is found. */
    hold(plan: Plan): string {
      for (const [id, held] of plans) if (isExpired(held)) plans.delete(id);
      const planId = randomUUID();
      plans.set(planId, { plan, heldAt: Date.now() });
      return planId;
    },
    /** The plan is still held afterwards: a payment that is refused can be confirmed again. */
    find(planId: string): Plan {
      const held = plans.get(planId);
      if (held && !isExpired(held)) return held.plan;
      throw new Error("This send preview has expired — please review the transaction again");
    },
    delete: (planId: string) => plans.delete(planId),
    clear: () => plans.clear(),
  };
}
