/*
 * Shows a form for a script's topic, type, language and length beside the finished script and its
 * warnings. Submitting sends the brief through writeStoryboard, then storyboardFromModel, and puts
 * the result or the error into outcome. The progress text doubles as the sign that a run is under
 * way and switches between the write and stop buttons. The stop button reaches the run through the
 * transport kept in a ref.
 */
import { useRef, useState } from 'react'
import { messageOf } from '@/common/basics'
import { VIDEO_TYPES } from '@/common/generation'
import { SCRIPT_LANGUAGES } from '@/common/speech'
import { createQwenTransport, isCancel, type StoppableTransport, stoppable } from '@/making/model'
import {
  DEFAULT_SCRIPT_BRIEF,
  type ScriptBrief,
  type Storyboard,
  storyboardFromModel,
  writeStoryboard,
} from '@/making/script'
import { Button, ErrorBanner, FIELD_LABEL_CLASS, inputClass, SelectField } from '@/ui/shell/kit'
import { ScriptSheet } from './desk/ScriptSheet'

/**
 * Keyed by the stage names that onProgress reports.
 */
const STAGES = { outline: 'Aufbau', prose: 'Worte', shots: 'Bilder' } as const

interface Outcome {
  storyboard?: Storyboard | null
  warnings?: string[]
  error?: string
}

/** Writes a script with the configured language model, to be read as a whole. */
export default function ScriptPage() {
  const [brief, setBrief] = useState<ScriptBrief>(DEFAULT_SCRIPT_BRIEF)
  const [progress, setProgress] = useState('')
  const [outcome, setOutcome] = useState<Outcome>({})
  // A ref is enough, because nothing drawn depends on it; the stop button reads it only when
  // pressed.
  const run = useRef<StoppableTransport>(null)

  const write = async () => {
    // Takes the previous script, warnings or error off the page while the new one is written.
    setOutcome({})
    try {
      const transport = stoppable(createQwenTransport())
      run.current = transport
      const script = await writeStoryboard({
        brief,
        transport,
        throwIfCancelled: transport.throwIfStopped,
        onProgress: (stage, done, total, { attempt, attempts } = {}) => {
          // The first try gets no suffix; the second of three adds ", Versuch 2 von 3".
          const again = attempt && attempt > 1 ? `, Versuch ${attempt} von ${attempts}` : ''
          // Names the item being worked on, so 0 of 1 reads "1 von 1". The minimum keeps a
          // finished stage from reading "2 von 1".
          setProgress(`${STAGES[stage]} ${Math.min(done + 1, total)} von ${total}${again}`)
        },
      })
      const { outline, entities, scenes, spine, styleBible } = script
      // The named parts come after the spread, so they win over keys of the same name in the raw
      // outline. Warnings from writing and from this reading are shown together.
      const read = storyboardFromModel({ ...outline, entities, scenes, spine, styleBible }, { brief })
      setOutcome({ storyboard: read.storyboard, warnings: [...script.warnings, ...read.warnings] })
    } catch (error) {
      // Stopping arrives here as an exception too; isCancel tells it apart from a real failure.
      setOutcome({ error: isCancel(error) ? 'Abgebrochen' : messageOf(error) })
    } finally {
      // Runs after success, failure and stopping alike. Clearing the progress is what brings the
      // write button back.
      run.current = null
      setProgress('')
    }
  }

  const isWriting = progress !== ''
  return (
    <div className="grid h-screen grid-cols-[280px_1fr] bg-surface text-text">
      <form
        className="flex flex-col gap-3 border-r border-line bg-surface-1 p-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          // Must stand before write(): if that failed before its first await, its finally block
          // would already have cleared the progress, and setting it afterwards would leave the
          // page stuck in writing.
          setProgress('Aufbau')
          void write()
        }}
      >
        <label>
          <span className={FIELD_LABEL_CLASS}>Worum es geht</span>
          <textarea
            required
            rows={5}
            name="prompt"
            className={`${inputClass()} h-auto py-2`}
            value={brief.prompt}
            onChange={({ target }) => setBrief({ ...brief, prompt: target.value })}
          />
        </label>
        <SelectField
          aria-label="Art"
          value={brief.videoTypeId}
          options={VIDEO_TYPES.map(({ id, label }) => ({ value: id, label }))}
          onChange={({ target }) => setBrief({ ...brief, videoTypeId: target.value })}
        />
        <SelectField
          aria-label="Sprache"
          value={brief.language}
          options={SCRIPT_LANGUAGES.map(({ id, label }) => ({ value: id, label }))}
          onChange={({ target }) => setBrief({ ...brief, language: target.value })}
        />
        <SelectField
          aria-label="Länge"
          value={brief.targetSeconds}
          options={[20, 30, 60, 120, 180].map((length) => ({ value: length, label: `${length} s` }))}
          onChange={({ target }) => setBrief({ ...brief, targetSeconds: Number(target.value) })}
        />
        {isWriting ? (
          <Button key="stop" variant="secondary" onClick={() => run.current?.stop()}>
            Abbrechen
          </Button>
        ) : (
          <Button key="write" type="submit">
            Schreiben
          </Button>
        )}
        <p role="status" className="text-xs text-muted">
          {progress}
        </p>
      </form>
      <main className="overflow-y-auto p-8">
        <ErrorBanner error={outcome.error} />
        {outcome.storyboard && <ScriptSheet storyboard={outcome.storyboard} />}
        {outcome.warnings && outcome.warnings.length > 0 && (
          <ul aria-label="Schwächen" className="list-disc pl-4 text-xs text-warning">
            {outcome.warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
      </main>
    </div>
  )
}
