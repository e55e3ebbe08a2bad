/*
 * Draws one effect of a clip as a foldable card: a header to switch, move and remove it, and below
 * that its mask, notes and parameters. Moving, switching and removing are left to the callbacks of
 * the stack, while parameter values are written from here through useSetEffectParam and the names
 * of virtual effects through applyEach. The definition decides the content; an effect without one
 * still gets its header, with a note in place of the rows.
 */
import { type ComponentType, useState } from 'react'
import { definitionOfUse, HIDDEN_PARAM_TYPES } from '@/common/effects'
import type { EffectInstance, Point } from '@/common/project'
import { type CurveChannel, HueCurveEditor, RgbCurvesEditor } from '@/ui/editor/colour'
import { cx, FoldButton, type IconButtonProps, SmallIconButton, useTypedText } from '@/ui/shell/kit'
import { EffectMaskRow } from '../masks/EffectMaskRow'
import { useClip } from '../panel/ClipContext'
import { EffectParamRow, useSetEffectParam } from './ParamRow'

interface CurveEditorProps {
  params: Record<string, unknown>
  setParam: (name: string, value: unknown) => void
}

/**
 * Each id is the name of the parameter that holds the points, since getPoints looks it up in
 * params.
 */
const TONE_CHANNELS: readonly CurveChannel[] = [
  { id: 'masterPoints', name: 'Alle Farben', color: '#ffffff' },
  { id: 'redPoints', name: 'Rot', color: '#ef4444' },
  { id: 'greenPoints', name: 'Grün', color: '#22c55e' },
  { id: 'bluePoints', name: 'Blau', color: '#3b82f6' },
]

/** Effects whose curves are drawn in one graph instead of row by row, by their id. */
const CURVE_EDITORS: Readonly<Record<string, ComponentType<CurveEditorProps>>> = {
  curves: ({ params, setParam }) => (
    <RgbCurvesEditor
      channels={TONE_CHANNELS}
      getPoints={(channel) => params[channel] as Point[] | undefined}
      onCurveChange={setParam}
    />
  ),
  hueCurves: ({ params, setParam }) => <HueCurveEditor curves={params} onChange={setParam} />,
}

interface EffectCardProps {
  effect: EffectInstance
  index: number
  count: number
  onToggle: () => void
  onMove: (delta: 1 | -1) => void
  onRemove: () => void
}

/** Expressions find a control by its name. */
function ControlName({ effect: { instanceId }, name }: { effect: EffectInstance; name: string }) {
  const { clip, applyEach } = useClip()
  const field = useTypedText(name, (text) => {
    const next = text.trim()
    // Blank or unchanged text writes nothing, so a control can't lose its name here and an
    // untouched field sends no action.
    if (!next || next === name) return
    const payload = { clipId: clip.id, instanceId, updates: { name: next } }
    applyEach([{ type: 'UPDATE_EFFECT_INSTANCE', payload }])
  })
  return (
    <input
      {...field}
      aria-label="Name der Steuerung"
      title={`In Expressions: effect("${name}").value`}
      className="min-w-0 flex-1 rounded bg-transparent px-1 text-xs outline-none focus:bg-text/8"
    />
  )
}

const Note = ({ children }: { children: string }) => <p className="py-1 text-muted text-xs">{children}</p>

export function EffectCard({ effect, index, count, onToggle, onMove, onRemove }: EffectCardProps) {
  const [isOpen, setOpen] = useState(true)
  const definition = definitionOfUse(effect)
  // The instance's own name wins, then the one from the definition, then the bare id. With || an
  // empty name is passed over too, which ?? would keep.
  const name = effect.name || definition?.displayName || effect.effectId
  const CurveEditor = CURVE_EDITORS[effect.effectId]
  // Called without the slider flag, so changes to a curve are planned with autoKeyframe false,
  // whatever the editor's setting is.
  const setParam = useSetEffectParam(effect)
  const { clip } = useClip()
  // The 3D switch can sit on the clip or in its props, and either one is enough.
  const isFlat = !clip.enable3D && !clip.props?.enable3D
  // Stays undefined without a definition, which shows the note on effects outside the catalogue;
  // an empty list shows "Keine Parameter" instead, unless a graph stands there. Curve parameters
  // drop out only where a graph edits them; in other effects they get rows of their own.
  const parameters = definition?.parameters.filter(
    ({ name, type }) => name && !HIDDEN_PARAM_TYPES.has(type) && !(CurveEditor && type === 'curve'),
  )
  // The extras are spread first, so they can add disabled or danger but can't replace the icon,
  // title or click handler.
  const button = (icon: string, title: string, onClick: () => void, more?: Partial<IconButtonProps>) => (
    <SmallIconButton {...more} {...{ icon, title, onClick }} className="size-6!" />
  )
  return (
    <article
      aria-label={name}
      className={cx('rounded-lg bg-text/4 px-2 py-1', !effect.enabled && 'opacity-60')}
    >
      <header className="flex h-7 items-center">
        <FoldButton isOpen={isOpen} onClick={() => setOpen(!isOpen)} className="-ml-1 size-6!" />
        {effect.enabled
          ? button('visibility', 'Effekt deaktivieren', onToggle)
          : button('visibility_off', 'Effekt aktivieren', onToggle)}
        {definition?.isVirtual ? (
          <ControlName effect={effect} name={name} />
        ) : (
          <span title={definition?.description || name} className="min-w-0 flex-1 truncate px-1 text-xs">
            {name}
          </span>
        )}
        {button('arrow_upward', 'Nach oben', () => onMove(-1), { disabled: index === 0 })}
        {button('arrow_downward', 'Nach unten', () => onMove(1), { disabled: index === count - 1 })}
        {button('delete', 'Effekt entfernen', onRemove, { danger: true })}
      </header>
      {isOpen && (
        <div className="flex flex-col gap-1.5 pb-1.5">
          {!definition?.isVirtual && <EffectMaskRow effect={effect} />}
          {definition?.readsDepth && isFlat && (
            <Note>
              Der Clip liegt flach im Bild: Überall gilt die Ebenentiefe. Unter „3D“ bekommt er Tiefe.
            </Note>
          )}
          {!parameters && <Note>Kein Katalogeffekt — Parameter werden von seinem Werkzeug verwaltet</Note>}
          {CurveEditor && <CurveEditor params={effect.params} setParam={setParam} />}
          {parameters?.length === 0 && !CurveEditor && <Note>Keine Parameter</Note>}
          {parameters?.map((parameter) => (
            <EffectParamRow key={parameter.name} effect={effect} parameter={parameter} />
          ))}
        </div>
      )}
    </article>
  )
}
