/*
 * Shows a project's question, with a form to answer it while the status is "open". With any other
 * status the card is given a settled form instead: the question as plain text and the outcome.
 */
import { plainText } from '../../../core/foundation/text/markdown/markdown-text.ts';
import { nonBlankText, textsIn } from '../../client/messages/values.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import type { MessageProps } from '../chat.ts';
import { AnswerForm } from './answer-form.tsx';
import { Card, Outcome } from './card.tsx';

/** What a project needs to know before it goes on. */
export function QuestionCard({ message: { id, text, data } }: MessageProps<'question'>) {
  const project = nonBlankText(data.taskTitle);
  const answer = nonBlankText(data.answer);
  // Built on each render but handed over only once the question is closed. The answer "Blue" gives
  // "You: Blue" as a good outcome; a question closed with a missing or blank answer gives "No
  // longer needed".
  const outcome = (
    <Outcome isGood={answer !== null}>{answer ? `You: ${answer}` : 'No longer needed'}</Outcome>
  );
  return (
    <Card
      icon="question"
      tone={data.status === 'open' ? 'orange' : 'muted'}
      title={project ? `Question · ${project}` : 'Question'}
      settled={data.status === 'open' ? undefined : { gist: plainText(text), outcome }}
    >
      <div className="card-words">
        <LightMarkdown text={text} />
      </div>
      {data.status === 'open' && <AnswerForm questionId={id} options={textsIn(data.options)} />}
    </Card>
  );
}
