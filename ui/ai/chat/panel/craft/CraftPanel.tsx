import { QUESTION_KIND_ICONS } from '@/making/chat/pieces'
import { craftQuestionBroker, type RunJob } from '@/making/runs'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { orderOf, questionInView, turnedTo } from '../../hook'
import { QuestionForm } from './QuestionForm'

/** What the chat's run would like to know while it works. */
export function CraftPanel({ run }: { run: RunJob | null }) {
  const questions = useStoreSelector(craftQuestionBroker.store, ({ byRun }) => byRun[run?.id ?? ''])
  useStoreSelector(turnedTo)
  if (!questions?.length) return null
  const question = questionInView(questions)!
  return (
    <section
      data-craft
      aria-label="Fragen der KI"
      className="flex flex-col gap-2.5 rounded-xl border border-accent/40 bg-surface-2 p-3"
    >
      <header className="flex items-center gap-2 text-[13px]">
        <Icon name={QUESTION_KIND_ICONS[question.kind] ?? 'help'} className="text-accent" />
        <h3 className="min-w-0 flex-1 font-medium wrap-anywhere">{question.question}</h3>
        {questions.length > 1 && (
          <div
            role="tablist"
            aria-label={`Frage ${questions.indexOf(question) + 1} von ${questions.length}`}
            className="flex"
          >
            {questions.map((other, index) => (
              <PlainButton
                key={other.id}
                role="tab"
                aria-selected={other === question}
                aria-label={`Frage ${index + 1}: ${other.question}`}
                title={other.question}
                className="grid size-5 place-items-center"
                onClick={() => turnedTo.set(other.id)}
              >
                <span
                  className={cx('size-2 rounded-full', other === question ? 'bg-accent' : 'bg-text/25')}
                />
              </PlainButton>
            ))}
          </div>
        )}
      </header>
      <QuestionForm key={question.id} question={question} {...orderOf(run)} />
    </section>
  )
}
