/*
 * Lets the owner set how freely a vorl acts, by kind of effect and for single apps or tools. The
 * page loads one list of rules and splits it: a rule that names an app or tool gets its own
 * removable row, while one that names neither sets the level of an effect row. The effect rows
 * come from a fixed table, so they also appear without a stored rule, at their usual level.
 * Changes go through the shared list object, which reads the rules again after each one.
 */
import { capitalized } from '../../../../core/foundation/text/text.ts';
import type { Level } from '../../../../core/foundation/vocabulary/effects.ts';
import type { Rule } from '../../../../core/foundation/vocabulary/records.ts';
import { ruleRecipientsText } from '../../../chat/cards/approval/effect-words.ts';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { rulesApi } from '../../../client/requests/vorl-lists.ts';
import { Icon } from '../../../kit/icon.tsx';
import { Page } from '../../../kit/pages/page.tsx';
import { RemovableRow } from '../../../kit/rows/removable-row.tsx';
import { NoteRow, Row, RowSelect, SelectRow } from '../../../kit/rows/rows.tsx';
import { Section } from '../../../kit/rows/section.tsx';
import { WhenLoaded } from '../../../kit/states/when-loaded.tsx';
import { useVorlList, type VorlList } from '../use-vorl-list.ts';
import { ALWAYS_ON_RULES, type EffectRow, RULE_EFFECT_ROWS, RULE_LEVEL_CHOICES } from './rule-tables.ts';

/** How freely a vorl may act. */
export function RulesPage({ state }: { state: LiveVorl }) {
  const { id, name } = state.vorl;
  const rules = useVorlList(state, rulesApi.list);
  const specific = rules.items.filter(isSpecific);

  return (
    <Page
      title="Rules"
      subtitle={`You're in control. Decide what ${name} can do on its own — and what always comes back to you.`}
    >
      <Section
        title="Always on"
        note="Before anything that affects your accounts or shares information, an automatic review checks it against your instructions and these rules. Built-in protections can't be switched off."
      >
        {ALWAYS_ON_RULES.map((sentence) => (
          <Row key={sentence} icon={<Icon name="lock" />} title={sentence} />
        ))}
      </Section>
      <WhenLoaded {...rules} trouble="Couldn't load your rules">
        <Section
          title={`On its own, ${name} may…`}
          note={`“Only when I ask” means ${name} acts only if you explicitly asked for that exact thing; otherwise it checks with you first.`}
        >
          {RULE_EFFECT_ROWS.map((row) => (
            <EffectLevel key={row.effect} vorlId={id} row={row} rules={rules} />
          ))}
        </Section>
        <Section title="Specific apps & actions">
          {specific.length === 0 && (
            <NoteRow>
              When you tap “Don't ask again” on an approval, the rule shows up here. You can change or remove
              it anytime.
            </NoteRow>
          )}
          {specific.map((rule) => (
            <SpecificRule key={rule.id} rule={rule} rules={rules} />
          ))}
        </Section>
      </WhenLoaded>
    </Page>
  );
}

const isSpecific = ({ app, tool }: Rule): boolean => Boolean(app || tool);

function EffectLevel({ vorlId, row, rules }: { vorlId: string; row: EffectRow; rules: VorlList<Rule> }) {
  // Without a minimum, all levels are on offer. What remains in words is the title, detail, icon
  // and tint, which go to SelectRow as they are.
  const { effect, usual, minimum = 'auto', ...words } = row;
  // Specific rules must be passed over here, or a change to this row would rewrite the exception
  // made for one app.
  const general = rules.items.find((rule) => rule.effect === effect && !isSpecific(rule));

  /** The usual level needs no rule. */
  async function save(level: Level): Promise<void> {
    // With a usual level of ask, choosing never adds a rule, choosing handoff next changes that
    // rule, and going back to ask removes it. Choosing the usual level when there is no rule sends
    // nothing.
    if (general) await (level === usual ? rulesApi.remove(general) : rulesApi.setLevel(general, level));
    else if (level !== usual) await rulesApi.add(vorlId, effect, level);
  }

  // Levels freer than the minimum are cut off: ask stands third, so a minimum of ask leaves ask,
  // handoff and never. A minimum of handoff locks the row altogether.
  return (
    <SelectRow
      {...words}
      value={general?.level ?? usual}
      options={RULE_LEVEL_CHOICES.slice(RULE_LEVEL_CHOICES.findIndex(({ value }) => value === minimum))}
      disabled={minimum === 'handoff'}
      busy={rules.busy}
      onChange={(level) => rules.change(() => save(level), 'Saved')}
    />
  );
}

function SpecificRule({ rule, rules: { busy, change, save } }: { rule: Rule; rules: VorlList<Rule> }) {
  const action = rule.tool?.replaceAll('_', ' ') ?? 'anything';
  // The app is added only where the action doesn't already begin with it. Tool mail_send of app
  // mail reads as "mail send", tool send_file of app mail as "send file · mail", and a rule
  // without a tool as "anything · mail", each before capitalizing.
  const app = rule.app && !action.startsWith(rule.app) ? ` · ${rule.app}` : '';
  const title = capitalized(action) + app;
  const detail = [ruleRecipientsText(rule), rule.note].filter(Boolean).join(' · ');
  return (
    <RemovableRow
      title={title}
      detail={detail}
      question={{
        title: 'Remove rule?',
        lead: [title, detail].filter(Boolean).join(' · '),
        confirm: 'Remove',
        onConfirm: () => save(() => rulesApi.remove(rule)),
      }}
    >
      <RowSelect
        label="Level"
        value={rule.level}
        options={RULE_LEVEL_CHOICES}
        busy={busy}
        onChange={(level) => change(() => rulesApi.setLevel(rule, level))}
      />
    </RemovableRow>
  );
}
