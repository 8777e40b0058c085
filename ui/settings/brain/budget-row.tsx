/*
 * Shows what was spent this month and lets the owner edit the limit in place. What is typed stays
 * a draft in the row until blur or Enter sends it. The saved budget goes to the parent through
 * onSaved and comes back as the budget prop.
 */
import { useState } from 'react';
import type { BudgetView } from '../../../api/views.ts';
import { brainApi } from '../../client/requests/brain.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { Row } from '../../kit/rows/rows.tsx';
import './budget-row.css';

export const BUDGET_FIELD = 'boost-budget';

interface BudgetRowProps {
  budget: BudgetView;
  /** What stops at the limit. */
  limits: 'Thinking' | 'Boost';
  onSaved(budget: BudgetView): void;
}

export function BudgetRow({ budget, limits, onSaved }: BudgetRowProps) {
  const [typed, setTyped] = useState<string | null>(null);
  // An untouched field (null) and an emptied one both give 0, which is accepted; "12,5" gives NaN,
  // so the field is marked invalid and save does nothing.
  const usd = Number(typed);
  const isAmount = Number.isFinite(usd) && usd >= 0;

  async function save(): Promise<void> {
    if (typed === null || !isAmount) return;
    const isSaved = await attempt(() => brainApi.setBudget(usd).then(onSaved), 'Budget saved');
    // Drops the draft only if it is still the one that was sent. If "20" became "200" during the
    // request, "200" stays in the field.
    if (isSaved) setTyped((now) => (now === typed ? null : now));
  }

  return (
    <Row
      icon="coins"
      tint="green"
      title="Monthly budget"
      detail={`US$${budget.spentThisMonthUsd.toFixed(2)} spent this month (OpenAI and Claude bill in US dollars). ${limits} stops at the limit.`}
    >
      <span className="row-value budget-field">
        US$
        <input
          id={BUDGET_FIELD}
          inputMode="decimal"
          aria-label="Monthly budget in US dollars"
          aria-invalid={!isAmount}
          value={typed ?? budget.monthlyBudgetUsd}
          onChange={({ target }) => setTyped(target.value)}
          onBlur={save}
          onKeyDown={({ key }) => key === 'Enter' && save()}
        />
      </span>
    </Row>
  );
}
