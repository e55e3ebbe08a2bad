/*
 * Edits the expression of one property in a dialog, with starting texts, a curve of the result and
 * a list of names to insert. The text is held locally and reaches the caller through onApply
 * alone, so closing discards it. While typing, a delayed check reports code that is wrong in
 * itself and, if there is none, a failure on this clip. Applying checks once more and then hands
 * over custom code, null to remove the expression, or the present one unchanged.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import type { ClipExpression } from '@/common/project'
import {
  checkCustomCode,
  type ExpressionContext,
  expressionParams,
  expressionPresets,
  useExpressions,
} from '@/ui/render/expressions'
import { Button, cx, Modal, PlainButton, SelectField, SmallButton } from '@/ui/shell/kit'
import { naming } from './naming'
import { curvePoints, failureOf, sampleExpression } from './preview'
import { REFERENCE, STARTING_TEXTS } from './startingTexts'

const CHECK_AFTER_MS = 300

export interface ExpressionEditorProps {
  propertyName: string
  currentExpression: ClipExpression | null
  onApply: (expression: ClipExpression | null) => void
  onClose: () => void
  /** Seconds. */
  clipDuration?: number
  /** What the code can read. */
  context?: ExpressionContext
}

/**
 * Empty for no expression and for one that has no code of its own; apply relies on that to tell
 * the two kinds of expression apart.
 */
const codeOf = (expression: ClipExpression | null) =>
  String((expression && expressionParams(expression).__customCode) ?? '')

/**
 * One shared object, because a fresh {} as default would be a new dependency on every render,
 * restarting the check timer and sampling the curve again.
 */
const NO_CLIP: ExpressionContext = {}

const OPTIONS = [
  { value: '', label: 'Benutzerdefiniert' },
  ...Object.keys(STARTING_TEXTS).map((name) => ({ value: name, label: name })),
]

type Sampled = { code: string; duration: number; context: ExpressionContext }

function Preview({ code, duration, context }: Sampled) {
  // Sampling runs the code over the whole duration, so it is repeated just when one of the three
  // inputs changes, not when the dialog renders for another reason.
  const points = useMemo(
    () => curvePoints(sampleExpression(code, duration, context)),
    [code, duration, context],
  )
  return (
    <svg
      viewBox="0 0 50 48"
      preserveAspectRatio="none"
      role="img"
      aria-label="Verlauf über die Länge des Clips"
      className="h-12 w-full rounded-md bg-text/5"
    >
      <path d="M0 24H50" className="stroke-line" vectorEffect="non-scaling-stroke" />
      <polyline
        points={points}
        fill="none"
        className="stroke-warning"
        strokeWidth={1.5}
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  )
}

const Reference = ({ onInsert }: { onInsert: (name: string) => void }) => (
  <aside className="max-h-[300px] w-48 shrink-0 overflow-y-auto">
    {Object.entries(REFERENCE).map(([name, entries]) => (
      <section key={name} className="mb-2">
        <h4 className="text-[11px] text-muted">{name}</h4>
        {Object.entries(entries).map(([text, description]) => (
          <PlainButton
            key={text}
            title={description}
            onClick={() => onInsert(text)}
            className="block w-full truncate rounded px-1 text-left font-mono text-[11px] leading-5 hover:bg-text/8"
          >
            {text}
          </PlainButton>
        ))}
      </section>
    ))}
  </aside>
)

/** The formula of one property. What it gives is added to the property at every frame. */
export function ExpressionEditor(props: ExpressionEditorProps) {
  const { propertyName, currentExpression, onApply, onClose, clipDuration = 5, context = NO_CLIP } = props
  // Goes through naming with 'title' for display, and apply sends it back with 'id'. Both calls
  // need the same layers. As an initial state it is worked out once, so a later change of
  // currentExpression doesn't overwrite the text.
  const [text, setText] = useState(() => naming('title', codeOf(currentExpression), context.comp?.layers))
  const [error, setError] = useState<string | null>(null)
  /** Sound in form, but it fails on this clip. */
  const [failure, setFailure] = useState<string | null>(null)
  // The dialog grows from 480 to 684 with the list open: 192 for its column and 12 for the gap, so
  // the text field keeps its width.
  const [showsReference, setShowsReference] = useState(false)
  // A preset is stored by its id but listed by its name. Custom code matches no preset and selects
  // the first option.
  const [preset, setPreset] = useState(
    () => expressionPresets.find(({ id }) => id === currentExpression?.type)?.name ?? '',
  )
  const field = useRef<HTMLTextAreaElement>(null)
  /** What was written by hand: it comes back once other texts were tried. */
  const own = useRef(text)
  const isReady = useExpressions()
  const isBlank = !text.trim()
  // Each change clears the timer of the one before, so the code is checked once the text has
  // rested for 300 ms. Nothing is checked until the expressions are ready; isReady is a
  // dependency, so the text that is already there gets its check then.
  useEffect(() => {
    if (!isReady) return
    const timer = setTimeout(() => {
      const wrong = checkCustomCode(text)
      setError(wrong)
      // Code that fails the check isn't tried on the clip, and an earlier failure is cleared so
      // that two messages never stand together.
      setFailure(wrong ? null : failureOf(text, clipDuration, context))
    }, CHECK_AFTER_MS)
    return () => clearTimeout(timer)
  }, [text, isReady, clipDuration, context])

  // Blank text has two meanings. If the expression had code, that code was deleted and null
  // removes the expression; if it had none, the field was blank from the start and the expression
  // is handed back as it is. This is also why the button stays enabled for blank text even when
  // there is an error.
  const apply = () => {
    // A motion that was chosen by its name has no text, and stays.
    if (isBlank) return onApply(codeOf(currentExpression) ? null : currentExpression)
    // Checked again because the delayed check may not have run yet: a click within 300 ms of the
    // last key would otherwise pass unchecked code on. On an error the dialog stays as it is and
    // shows the message.
    const wrong = checkCustomCode(text)
    setError(wrong)
    if (!wrong)
      onApply({ type: 'custom', params: { __customCode: naming('id', text, context.comp?.layers) } })
  }
  const choose = (id: string) => {
    setPreset(id)
    // Sets the text without touching own, so trying several presets loses nothing. The option for
    // custom code has no starting text and brings back what was last typed.
    setText(STARTING_TEXTS[id] ?? own.current)
  }
  // The focus has to come first, since execCommand writes at the cursor of the focused field. The
  // input event it causes runs onChange, which updates both the text and own.
  const insert = (name: string) => {
    field.current?.focus()
    // As if it was typed: the next letters stand behind it, and undo takes it back.
    document.execCommand('insertText', false, name)
  }
  return (
    <Modal
      title={`Expression: ${propertyName}`}
      icon="function"
      width={showsReference ? 684 : 480}
      onClose={onClose}
    >
      <div className="flex gap-3">
        <div className="flex min-w-0 flex-1 flex-col gap-2">
          <div className="flex items-center gap-2 text-muted text-xs">
            Preset:
            <SelectField
              title="Preset"
              value={preset}
              options={OPTIONS}
              onChange={({ target }) => choose(target.value)}
            />
            <SmallButton
              variant={showsReference ? 'primary' : 'ghost'}
              aria-pressed={showsReference}
              title="Namen zum Einfügen"
              onClick={() => setShowsReference(!showsReference)}
            >
              Ref
            </SmallButton>
          </div>
          <textarea
            ref={field}
            autoFocus
            aria-label="Expression"
            spellCheck={false}
            placeholder={'// Enter expression...\nwiggle(3, 50)'}
            value={text}
            onChange={({ target }) => setText((own.current = target.value))}
            className={cx(
              'h-28 resize-none rounded-lg border bg-text/5 p-2 font-mono text-xs outline-none focus:border-accent',
              error ? 'border-error/60' : 'border-transparent',
            )}
          />
          {error && (
            <p
              role="alert"
              className="select-text rounded-md bg-error-container/40 px-2 py-1 text-error text-xs"
            >
              {error}
            </p>
          )}
          {!error && failure && (
            <p role="alert" className="select-text rounded-md bg-warning/15 px-2 py-1 text-warning text-xs">
              Auf diesem Clip schlägt die Expression fehl und ändert nichts: {failure}
            </p>
          )}
          {!isBlank && !error && isReady && <Preview code={text} duration={clipDuration} context={context} />}
          <div className="flex justify-end gap-2">
            <Button variant="ghost" onClick={() => onApply(null)}>
              Clear
            </Button>
            <Button variant="secondary" onClick={onClose}>
              Abbrechen
            </Button>
            <Button disabled={Boolean(error) && !isBlank} onClick={apply}>
              Anwenden
            </Button>
          </div>
        </div>
        {showsReference && <Reference onInsert={insert} />}
      </div>
    </Modal>
  )
}
