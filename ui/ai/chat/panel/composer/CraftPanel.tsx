import { useState } from 'react'
import { QUESTION_KIND_ICONS } from '@/making/chat/pieces'
import { type CraftQuestion, craftQuestionBroker } from '@/making/runs'
import { Button, cx, Icon, inputClass } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

function CraftQuestionForm({ question }: { question: CraftQuestion }) {
  const { id, options, suggested, freeText } = question
  const [optionId, setOptionId] = useState(suggested ?? options[0]?.id ?? null)
  const [text, setText] = useState('')
  const chosen = text.trim() ? null : optionId
  const answer = () => craftQuestionBroker.answer(id, { optionId: chosen, text })
  return (
    <>
      {options.length > 0 && (
        <div role="listbox" aria-label="Vorschläge" className="flex flex-wrap gap-1.5">
          {options.map((option) => (
            <button
              key={option.id}
              type="button"
              role="option"
              aria-selected={option.id === chosen}
              onClick={() => {
                setOptionId(option.id)
                setText('')
              }}
              className={cx(
                'max-w-64 rounded-lg border px-3 py-1.5 text-left text-[13px]',
                option.id === chosen ? 'border-accent bg-accent/15' : 'border-line hover:bg-text/8',
              )}
            >
              {option.label}
              {option.detail && <span className="block text-[11px] text-muted">{option.detail}</span>}
            </button>
          ))}
        </div>
      )}
      <div className="flex flex-wrap items-center gap-2">
        {freeText && (
          <input
            aria-label="Eigene Antwort"
            placeholder="Oder schreib es selbst …"
            value={text}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={(event) => event.key === 'Enter' && answer()}
            className={cx(inputClass({ fullWidth: false }), 'min-w-40 flex-1')}
          />
        )}
        <Button
          size="xs"
          variant="ghost"
          className="ml-auto"
          title="Die KI nimmt, was sie selbst gewählt hätte."
          onClick={() => craftQuestionBroker.skip(id)}
        >
          Entscheide selbst
        </Button>
        <Button size="xs" disabled={!chosen && !text.trim()} onClick={answer}>
          Übernehmen
        </Button>
      </div>
    </>
  )
}

/** What the chat's run would like to know while it works. */
export function CraftPanel({ runId }: { runId: string | null }) {
  const questions = useStoreSelector(craftQuestionBroker.store, ({ byRun }) => byRun[runId ?? ''])
  const [pickedId, setPickedId] = useState<string | null>(null)
  if (!questions?.length) return null
  const question = questions.find(({ id }) => id === pickedId) ?? questions[0]!
  return (
    <section
      aria-label="Fragen der KI"
      className="flex flex-col gap-2.5 rounded-xl border border-accent/40 bg-surface-2 p-3"
    >
      <header className="flex items-center gap-2 text-[13px]">
        <Icon name={QUESTION_KIND_ICONS[question.kind] ?? 'help'} size={18} className="text-accent" />
        <h3 className="min-w-0 flex-1 font-medium wrap-anywhere">{question.question}</h3>
        {questions.length > 1 && (
          <div
            role="tablist"
            aria-label={`Frage ${questions.indexOf(question) + 1} von ${questions.length}`}
            className="flex"
          >
            {questions.map((other, index) => (
              <button
                key={other.id}
                type="button"
                role="tab"
                aria-selected={other === question}
                aria-label={`Frage ${index + 1}: ${other.question}`}
                title={other.question}
                className="grid size-5 place-items-center"
                onClick={() => setPickedId(other.id)}
              >
                <span
                  className={cx('size-2 rounded-full', other === question ? 'bg-accent' : 'bg-text/25')}
                />
              </button>
            ))}
          </div>
        )}
      </header>
      <CraftQuestionForm key={question.id} question={question} />
    </section>
  )
}
