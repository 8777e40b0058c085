import { type GroupLabel, nameList, type TurnState } from '../../../core/foundation/group-names.ts';
import type { Vorl } from '../../../core/foundation/records.ts';
import { Avatar } from '../../village/avatar/avatar.tsx';
import { Typing } from '../typing.tsx';
import './group-at-work.css';

interface GroupAtWorkProps {
  members: Vorl[];
  labels: GroupLabel[];
  /** How far each member is with the owner's message. */
  turns: Record<string, TurnState>;
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
}

/** Who answers, at the place where the answer will stand, and who comes next. */
export function GroupAtWork({ members, labels, turns, pondering, doing }: GroupAtWorkProps) {
  const nameOf = (vorl: Vorl) => labels.find(({ vorlId }) => vorlId === vorl.id)?.label ?? vorl.name;
  const typing = members.find(({ id }) => turns[id] === 'typing');
  const next = members.filter(({ id }) => turns[id] === 'queued');
  const nextWords = `Next: ${nameList(next.map(nameOf))}`;
  return (
    <div className="group-at-work">
      {typing && (
        <>
          <Avatar key={typing.id} look={typing.look} mood="thinking" size={32} title="" />
          <Typing name={nameOf(typing)} pondering={pondering} doing={doing} />
        </>
      )}
      {next.length > 0 && (
        <span className="group-next" role="img" aria-label={nextWords} title={nextWords}>
          {next.map(({ id, look }) => (
            <Avatar key={id} look={look} size={24} title="" still />
          ))}
        </span>
      )}
    </div>
  );
}
