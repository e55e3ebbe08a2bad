import { useEffect, useState } from 'react'
import { type CraftOption, type CraftQuestion, craftQuestionBroker } from '@/making/runs'
import { ensureFontsReady } from '@/ui/shell/fonts'
import { cx, inputClass, SmallButton } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { answerInWords, type SetOnCard } from '../../hook'
import { Carousel } from './Carousel'
import { CraftControls } from './Controls'
import { playVoiceSample, stopVoiceSample } from './sample'
import { TextStage } from './TextStage'

/** A voice that is heard; the mark stays until another one is asked for. */
function useSamples(language: string) {
  const [playingId, setPlayingId] = useState<string | null>(null)
  useEffect(() => stopVoiceSample, [])
  async function play({ id, sample }: CraftOption) {
    if (!sample || playingId === id) {
      stopVoiceSample()
      return setPlayingId(null)
    }
    setPlayingId(id)
    const isHeard = await playVoiceSample(sample, { language })
    if (!isHeard) setPlayingId((now) => (now === id ? null : now))
  }
  return { playingId, play }
}

function useFontsOf({ options }: CraftQuestion) {
  const [, draw] = useState(false)
  useEffect(() => {
    const families = options.flatMap(({ fontFamily }) => fontFamily ?? [])
    if (families.length > 0) void ensureFontsReady(families).then(() => draw(true))
  }, [options])
}

interface QuestionFormProps {
  question: CraftQuestion
  language: string
  aspect: string
}

export function QuestionForm({ question, language, aspect }: QuestionFormProps) {
  const { id, options, controls, preview, suggested, freeText } = question
  const [optionId, setOptionId] = useKept(`${id} option`, suggested ?? options[0]?.id ?? null)
  const [set, change] = useKept<SetOnCard>(`${id} set`, () => ({
    controls: Object.fromEntries(controls.map((control) => [control.id, control.value])),
    position: preview?.position ?? null,
  }))
  const [text, setText] = useKept(`${id} text`, '')
  const { playingId, play } = useSamples(language)
  useFontsOf(question)

  const chosen = text.trim() ? null : optionId
  const pick = (option: string) => {
    setOptionId(option)
    setText('')
  }
  const canAnswer = chosen !== null || text.trim() !== ''
  const [state, setState] = useState<'open' | 'being read' | 'no answer'>('open')
  async function answer() {
    if (!canAnswer || state === 'being read') return
    if (!text.trim()) return void craftQuestionBroker.answer(id, { optionId: chosen, ...set })
    const panel = document.activeElement?.closest('section')
    setState('being read')
    setState((await answerInWords(question, text.trim())) ? 'open' : 'no answer')
    // Whoever writes an answer goes on writing in the next question.
    if (document.activeElement === document.body)
      panel?.querySelector<HTMLElement>('input:not([type])')?.focus()
  }
  return (
    <>
      {preview?.type === 'text_on_scene' && set.position && (
        <TextStage
          preview={preview}
          aspect={aspect}
          fontFamily={options.find((option) => option.id === optionId)?.fontFamily}
          controls={set.controls}
          position={set.position}
          onMove={(position) => change({ ...set, position })}
        />
      )}
      {controls.length > 0 && (
        <CraftControls
          controls={controls}
          values={set.controls}
          onChange={(control, value) => change({ ...set, controls: { ...set.controls, [control]: value } })}
        />
      )}
      {options.length > 0 && (
        <Carousel
          question={question}
          selectedId={chosen}
          onPick={pick}
          playingId={playingId}
          onPlay={(option) => {
            pick(option.id)
            void play(option)
          }}
        />
      )}
      {state === 'no answer' && (
        <p role="alert" className="text-warning text-xs">
          Das beantwortet die Frage nicht. Alles andere schreibst du unten in den Chat.
        </p>
      )}
      <div className="flex flex-wrap items-center gap-2">
        {freeText && (
          <input
            aria-label="Eigene Antwort"
            placeholder="Oder schreib es selbst …"
            value={text}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && void answer()}
            className={cx(inputClass({ fullWidth: false }), 'min-w-40 flex-1')}
          />
        )}
        <SmallButton
          variant="ghost"
          className="ml-auto"
          title="Die KI nimmt, was sie selbst gewählt hätte."
          onClick={() => craftQuestionBroker.skip(id)}
        >
          Entscheide selbst
        </SmallButton>
        <SmallButton variant="primary" disabled={!canAnswer || state === 'being read'} onClick={answer}>
          Übernehmen
        </SmallButton>
      </div>
    </>
  )
}
