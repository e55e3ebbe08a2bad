import { useState } from 'react'
import { freeNameAmong } from '@/common/names'
import { createStore } from '@/common/store'
import { useStoreSelector } from '@/ui/editor/state'
import { inputClass, Modal } from '@/ui/shell/kit'
import { WorkDialog } from './work'

interface Question {
  title: string
  text?: string
  confirmLabel?: string
}

interface TextQuestion extends Question {
  label: string
  value?: string
  placeholder?: string
}

interface Asked {
  question: Question | TextQuestion
  answer: (text: string | null) => void
}

const asked = createStore<readonly Asked[]>([])

const ask = (question: Question | TextQuestion) =>
  new Promise<string | null>((resolve) => {
    const entry: Asked = {
      question,
      answer(text) {
        asked.set((list) => list.filter((other) => other !== entry))
        resolve(text)
      },
    }
    asked.set((list) => [...list, entry])
  })

/** A yes or no question over the window; closing it means no. */
export const askConfirm = async (question: Question) => (await ask(question)) !== null

/** Before something goes that no undo brings back. */
export const askDelete = (what: string) => askConfirm({ title: `${what} löschen?`, confirmLabel: 'Löschen' })

/** A line of text, or null when the question was closed. */
export const askText = (question: TextQuestion) => ask(question)

/** How something that is kept shall be called, with a number behind it where one of the others is called so. */
export async function askName(question: TextQuestion, others: readonly { name?: string }[]) {
  const name = (await ask(question))?.trim()
  return name && freeNameAmong(others, name)
}

function QuestionDialog({ question, answer }: Asked) {
  const [text, setText] = useState('value' in question ? (question.value ?? '') : '')
  const isText = 'label' in question
  return (
    <Modal
      title={question.title}
      variant="plain"
      bodyClassName="mt-2 mb-5"
      onClose={() => answer(null)}
      confirmLabel={question.confirmLabel ?? 'OK'}
      onConfirm={() => answer(text)}
    >
      {question.text && <p className="whitespace-pre-line text-[13px] text-muted">{question.text}</p>}
      {isText && (
        <label className="mt-3 block text-muted text-xs">
          {question.label}
          <input
            autoFocus
            value={text}
            placeholder={question.placeholder}
            onFocus={(event) => event.target.select()}
            onChange={(event) => setText(event.target.value)}
            className={`${inputClass({ size: 'sm' })} mt-1`}
          />
        </label>
      )}
    </Modal>
  )
}

/** Shows what `askConfirm` and `askText` ask, and work that has to be waited for; stands once in a window. */
export function QuestionHost() {
  const list = useStoreSelector(asked)
  return (
    <>
      {list.map((entry, index) => (
        <QuestionDialog key={index} {...entry} />
      ))}
      <WorkDialog />
    </>
  )
}
