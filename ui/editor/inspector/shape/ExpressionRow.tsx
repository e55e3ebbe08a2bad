/*
 * Lets one property be driven by a preset motion or by custom code, or by nothing. The row owns no
 * expression: it shows the one passed in and reports each change as a whole new expression, or
 * null for none. Presets get controls built from their parameter specs, custom code gets a text
 * field. Code is converted on the way in and out, so the stored text can differ from the one on
 * screen.
 */
import { useState } from 'react'
import { type ClipExpression, clipPropertyLabel } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import {
  checkCustomCode,
  expressionParams,
  expressionPresets,
  presetExpression,
  useExpressions,
} from '@/ui/render/expressions'
import { cx, leaveBeforePress, SmallButton, SmallIconButton } from '@/ui/shell/kit'
import { naming } from '../expression/naming'
import { useLast } from '../panel/ClipContext'
import { PropertySliderRow, SelectRow } from './rows'

const FIRST_CODE = 'return Math.sin(time * 2) * 20;'
const CUSTOM = 'custom'

/**
 * Preset ids double as option values and as the stored expression type, so '' and 'custom' must
 * not be used as preset ids.
 */
const OPTIONS = [
  { value: '', label: 'Keine', icon: 'close' },
  ...expressionPresets.map(({ id, name }) => ({ value: id, label: name, icon: 'variable' })),
  { value: CUSTOM, label: 'Custom Code', icon: 'edit' },
]

interface ExpressionRowProps {
  property: string
  expression: ClipExpression | null
  onChange(expression: ClipExpression | null): void
}

const presetOf = (type: string | undefined) => expressionPresets.find(({ id }) => id === type)

/**
 * The intersection rules out null, so the caller has to check the expression first.
 */
function PresetParams({ expression, onChange }: ExpressionRowProps & { expression: ClipExpression }) {
  const change = (key: string, value: number | string) =>
    onChange({ ...expression, params: { ...expression.params, [key]: value } })
  // A type without a preset yields no rows rather than an error.
  return Object.entries(presetOf(expression.type)?.params ?? {}).map(([key, spec]) => {
    // A parameter missing from the expression shows the preset's default, which is not stored
    // until some edit writes that key.
    const stored = expression.params?.[key] ?? spec.default
    if (spec.type === 'select')
      return (
        <SelectRow
          key={key}
          label={key}
          value={String(stored)}
          options={spec.options.map((value) => ({ value, label: value }))}
          onChange={(value) => change(key, value)}
        />
      )
    const { min, max, step } = spec
    return (
      <PropertySliderRow
        key={key}
        label={key}
        {...{ min, max, step }}
        value={Number(stored)}
        onChange={(value) => change(key, value)}
      />
    )
  })
}

/** Code is checked when it is left, and runs from the first letter on: what is wrong with it adds nothing. */
function CodeField({ code, onApply }: { code: string; onApply(code: string): void }) {
  const [checked, setChecked] = useState<string | null>(null)
  const isReady = useExpressions()
  const check = () => setChecked(code)
  // An error shows only while the text is the very one last checked. Typing one more letter makes
  // the two differ and hides the message until the field is left or the button pressed. Before the
  // first check, null matches no text.
  const error = checked === code && checkCustomCode(code)
  return (
    <>
      <textarea
        ref={leaveBeforePress}
        aria-label="Custom Code"
        value={code}
        placeholder={FIRST_CODE}
        spellCheck={false}
        rows={3}
        onChange={({ target }) => onApply(target.value)}
        onBlur={check}
        className={cx(
          'resize-y rounded-md border bg-text/5 p-1.5 font-mono text-[11px] text-text outline-none focus:border-accent',
          error ? 'border-error/60' : 'border-line',
        )}
      />
      {error && (
        <p role="alert" className="wrap-anywhere text-[11px] text-error">
          Error: {error}
        </p>
      )}
      <SmallButton className="self-end" disabled={!isReady} onClick={check}>
        Anwenden
      </SmallButton>
    </>
  )
}

/** Moves one property by a named motion or by code. */
export function ExpressionRow(props: ExpressionRowProps) {
  const { property, expression, onChange } = props
  const [showsCode, setShowsCode] = useState(false)
  const { getState } = useEditor()
  // Code is stored with 'id' and displayed with 'title'. Clips of all tracks are read from the
  // state at the moment of the call, so a conversion uses the current ones.
  const named = (by: 'id' | 'title', code: unknown) =>
    naming(
      by,
      String(code ?? ''),
      getState().tracks.flatMap(({ clips }) => clips),
    )
  const stored = expression ? expressionParams(expression).__customCode : undefined
  // The name contains the property, keeping the remembered code of one property apart from
  // another's.
  const last = useLast(`${property} code`, stored)
  // Expects text as shown in the field and converts it before storing; params then hold nothing
  // but the code.
  const apply = (text: string) => onChange({ type: CUSTOM, params: { __customCode: named('id', text) } })
  const type = expression?.type ?? ''
  const isCustom = type === CUSTOM
  const preset = presetOf(type)

  const choose = (next: string) => {
    // Returning to custom code brings back the last one, or the sample if there was none. A preset
    // chosen in between therefore doesn't cost the user their code.
    if (next === CUSTOM) return apply(String(last ?? FIRST_CODE))
    setShowsCode(false)
    const chosen = presetOf(next)
    // 'Keine' has no preset, so it ends here as null and removes the expression. A preset starts
    // afresh from presetExpression, without parameters of the previous one.
    onChange(chosen ? presetExpression(chosen) : null)
  }
  return (
    <div className="flex flex-col gap-1">
      <div className="flex items-center gap-1">
        <div className="min-w-0 flex-1" title={property}>
          <SelectRow
            label={clipPropertyLabel(property)}
            value={type}
            options={OPTIONS}
            width="w-44"
            onChange={choose}
          />
        </div>
        {expression && (
          <SmallIconButton
            icon="data_object"
            title="Toggle code editor"
            active={showsCode || isCustom}
            onClick={() => setShowsCode(!showsCode)}
          />
        )}
      </div>
      {preset && <p className="text-[11px] text-muted italic">{preset.description}</p>}
      {expression && preset && !showsCode && <PresetParams {...props} expression={expression} />}
      {expression && (showsCode || isCustom) && (
        <>
          <span className="text-[11px] text-muted">Variables: time, value, duration, index</span>
          {isCustom ? (
            <CodeField code={named('title', stored)} onApply={apply} />
          ) : (
            <pre className="rounded-md bg-text/5 p-1.5 font-mono text-[11px] text-muted">
              {`// ${type} preset\n// Switch to Custom Code to edit`}
            </pre>
          )}
        </>
      )}
    </div>
  )
}
