/*
 * Edits what a shape is painted with: its fill and its outline, including gradients, dashes and
 * taper. Both can be stored singly or as a list, and in a list the first entry is the one shown
 * and changed. Small pure functions turn an old fill or stroke into a new one, and the sections
 * pass the resulting patch to the clip context. Switches for outline parts run over all clips that
 * are meant and build on each clip's own stroke, so colours and widths aren't copied from one to
 * another.
 */
import { pick } from '@/common/basics'
import {
  type ClipFill,
  type ClipGradient,
  type ClipStroke,
  dashesFor,
  type ShapeClipProps,
  shapePropsOf,
} from '@/common/graphics'
import type { ClipProps, TimelineClip } from '@/common/project'
import { CheckRow, SearchableSection } from '@/ui/editor/kit'
import { dashesOf, gradientOf } from '@/ui/render/shapes'
import { choicesOf } from '@/ui/shell/kit'
import { useClip, useLastOfEach } from '../panel/ClipContext'
import { GradientField } from './GradientField'
import { ColorPropertyRow, PropertySliderRow, SelectRow, ShapeNumberRow } from './rows'
import { fillAs, outlined, stopsFrom } from './shapeEdits'
import { useShape } from './useShape'

/**
 * The values are stored as the fill's type, and the section tests them by spelling: a gradient
 * must end in "gradient".
 */
const FILLS = [
  { value: 'solid', label: 'Farbe', icon: 'palette' },
  { value: 'linear-gradient', label: 'Linearer Verlauf', icon: 'gradient' },
  { value: 'radial-gradient', label: 'Radialer Verlauf', icon: 'blur_circular' },
  { value: 'none', label: 'Keine', icon: 'block' },
]

/**
 * Stands in for a missing fill, both on display and as the base of the first edit.
 */
const WHITE: ClipFill = { type: 'solid', color: '#ffffff', opacity: 100 }

/** A shape with another fill; of several, the lowest is changed. */
const refilled = ({ fills, fill }: ShapeClipProps, change: (fill: ClipFill) => ClipFill): ClipProps =>
  fills?.length ? { fills: fills.with(0, change(fills[0]!)) } : { fill: change(fill ?? WHITE) }

/** The same of its outline, if it has one. */
const restroked = (clip: TimelineClip, change: (stroke: ClipStroke) => ClipStroke): ClipProps => {
  const { strokes, stroke } = shapePropsOf(clip)
  // Copies the list with a new first entry; the other strokes stay as they are.
  if (strokes?.length) return { strokes: strokes.with(0, change(strokes[0]!)) }
  // The empty patch leaves a shape without an outline untouched when several are edited together.
  return stroke ? { stroke: change(stroke) } : {}
}

/**
 * Has to prefer the list just as restroked does, or the controls would show one stroke and change
 * another.
 */
const strokeOf = (one: TimelineClip) => shapePropsOf(one).strokes?.[0] ?? shapePropsOf(one).stroke

/** Edits the outlines of all that are meant, each with the part that it had last. */
function useOutlines(part: 'gradient' | 'dashArray' | 'taper') {
  const { editClipProperties } = useClip()
  const last = useLastOfEach(part, (one) => strokeOf(one)?.[part])
  // The part is filled in before change sees the stroke. If a taper was switched off, own.taper is
  // null, the last one takes its place, and a toggle can simply keep what it finds. Without a last
  // one the part stays empty and change must supply a default.
  return (change: (stroke: ClipStroke) => ClipStroke) =>
    editClipProperties((one) => restroked(one, (own) => change({ ...own, [part]: own[part] ?? last(one) })))
}

/** What the shape is filled with. Shapes with several fills keep them; this is the lowest. */
export function FillSection() {
  // The hooks stand before the return for lines, since React needs the same hooks on every render
  // even when the kind changes.
  const { props } = useShape()
  const { changeProps, editClipProperty, editClipProperties } = useClip()
  const fill = props.fills?.[0] ?? props.fill ?? WHITE
  // A fill without a type counts as a plain colour.
  const type = fill.type ?? 'solid'
  // It shows its outline alone.
  if (props.shape?.shapeType === 'line') return null
  /** Each of the chosen shapes begins with its own colours. */
  const choose = (next: string) =>
    editClipProperties((one) => refilled(shapePropsOf(one), (own) => fillAs(own, next)))
  // Where a ready-made shape keeps its gradient in the fill, the first edit moves it to its usual place.
  const changeGradient = (gradient: ClipGradient) =>
    changeProps(refilled(props, (own) => ({ ...own, gradient, stops: undefined, angle: undefined })))
  return (
    <SearchableSection title="Füllung" icon="format_color_fill">
      <SelectRow label="Füllung" value={type} options={FILLS} onChange={choose} />
      {type === 'solid' && (
        <ColorPropertyRow
          label="Farbe"
          color={fill.color}
          onChange={(color) => editClipProperty('color', color)}
        />
      )}
      {type.endsWith('gradient') && (
        <GradientField
          gradient={gradientOf(fill) ?? {}}
          place={type === 'radial-gradient' ? 'circle' : 'angle'}
          onChange={changeGradient}
        />
      )}
      {type !== 'none' && !props.fills?.length && (
        <ShapeNumberRow path="fill.opacity" label="Deckkraft" min={0} max={100} unit="%" fallback={100} />
      )}
    </SearchableSection>
  )
}

const CAPS = choicesOf({ round: 'Rund', butt: 'Gerade', square: 'Überstehend' })
const JOINS = choicesOf({ round: 'Rund', miter: 'Spitz', bevel: 'Abgeschrägt' })
const COLOURS = choicesOf({
  solid: 'Farbe',
  linear: 'Linearer Verlauf',
  radial: 'Radialer Verlauf',
  'along-path': 'Entlang der Linie',
})
const STYLES = choicesOf({ over: 'Mittig', transparent: 'Innen' })

/**
 * The mode is tested before the type, because a gradient along the path is stored with type
 * "linear" and would otherwise be taken for one. Types that start with "radial" count as radial,
 * the rest as linear.
 */
const colouringOf = ({ gradient }: ClipStroke) =>
  !gradient
    ? 'solid'
    : gradient.gradientMode === 'along-path'
      ? 'along-path'
      : /^radial/.test(gradient.type ?? '')
        ? 'radial'
        : 'linear'

function colouredBy({ gradient, ...stroke }: ClipStroke, next: string): ClipStroke {
  // Leaves the gradient out and keeps everything else, so the stroke's own colour shows again.
  if (next === 'solid') return stroke
  const isAlong = next === 'along-path'
  const type = isAlong ? 'linear' : next
  // Has to be cleared for the other choices; a left-over "along-path" would win in colouringOf.
  const gradientMode = isAlong ? next : undefined
  // The order decides: stops made from the stroke's colour give way to those of an existing
  // gradient, while type and mode replace the old ones. A radial gradient set to "along-path"
  // keeps its stops and becomes type "linear" with that mode.
  return { ...stroke, gradient: { stops: stopsFrom(stroke.color), ...gradient, type, gradientMode } }
}

function StrokeColour({ stroke, change }: { stroke: ClipStroke; change(patch: ClipStroke): void }) {
  const edit = useOutlines('gradient')
  const colouring = colouringOf(stroke)
  // Goes to all outlines that are meant, whereas change builds its patch from the stroke in view.
  const choose = (next: string) => edit((own) => colouredBy(own, next))
  return (
    <>
      <SelectRow label="Farbe aus" value={colouring} options={COLOURS} onChange={choose} />
      {stroke.gradient ? (
        <GradientField
          gradient={stroke.gradient}
          place={colouring === 'linear' ? 'angle' : 'none'}
          onChange={(gradient) => change({ gradient })}
        />
      ) : (
        <ColorPropertyRow label="Farbe" color={stroke.color} onChange={(color) => change({ color })} />
      )}
    </>
  )
}

/** Strokes and gaps: one of each is enough for a hand. */
function Dashes({ stroke, change }: { stroke: ClipStroke; change(patch: ClipStroke): void }) {
  const edit = useOutlines('dashArray')
  const list = dashesOf(stroke)
  // A list longer than two shows its first two numbers, and moving a slider stores just these: [8,
  // 4, 2, 4] with the first set to 10 becomes [10, 4].
  const isOn = list.length > 0
  const toggle = (next: boolean) =>
    edit((own) => {
      const known = dashesOf(own)
      // Dashes that the stroke has, or had last, come before new ones made to suit its width. Off
      // removes the pattern.
      return { ...own, dashArray: next ? (known.length ? known : dashesFor(own.width)) : undefined }
    })
  return (
    <>
      <CheckRow label="Gestrichelt" checked={isOn} onChange={toggle} />
      {isOn &&
        ['Strich', 'Lücke'].map((label, i) => (
          <PropertySliderRow
            key={label}
            label={label}
            min={0}
            max={200}
            unit="px"
            value={list[i]!}
            onChange={(value) => change({ dashArray: list.slice(0, 2).with(i, value) })}
          />
        ))}
      {isOn && (
        <ShapeNumberRow
          path="stroke.dashOffset"
          label="Versatz"
          min={-500}
          max={500}
          unit="px"
          fallback={0}
        />
      )}
    </>
  )
}

function Taper({ stroke: { taper } }: { stroke: ClipStroke }) {
  const edit = useOutlines('taper')
  // A taper from full width to 0 is the start where none is known. Off writes null, which
  // useOutlines treats as missing the next time.
  const toggle = (next: boolean) =>
    edit((own) => ({ ...own, taper: next ? (own.taper ?? { startWidth: 1, endWidth: 0 }) : null }))
  // The initial values match those that toggle writes, so a taper lacking one field shows the same
  // number.
  const width = (name: 'startWidth' | 'endWidth', label: string, initial: number) => (
    <ShapeNumberRow
      path={`stroke.taper.${name}`}
      label={label}
      canBeKeyed={false}
      min={0}
      max={3}
      step={0.05}
      unit="×"
      fallback={initial}
    />
  )
  return (
    <>
      <CheckRow label="Breite ändert sich" checked={Boolean(taper)} onChange={toggle} />
      {taper && width('startWidth', 'Am Beginn', 1)}
      {taper && width('endWidth', 'Am Ende', 0)}
    </>
  )
}

/**
 * These paths name the single stroke, so the rows are left out for shapes with a list of strokes.
 * Both get their range of 0 to 100 where they are drawn.
 */
const STROKE_ROWS = [
  { path: 'stroke.width', label: 'Breite', step: 0.5, unit: 'px', fallback: 2 },
  { path: 'stroke.opacity', label: 'Deckkraft', canBeKeyed: false, unit: '%', fallback: 100 },
]

/**
 * The names are fields of the stroke. An initial is shown for a missing field but isn't stored
 * until something is chosen.
 */
const STROKE_CHOICES = [
  { name: 'lineCap', label: 'Enden', options: CAPS, initial: 'round' },
  { name: 'lineJoin', label: 'Ecken', options: JOINS, initial: 'round' },
  { name: 'paintStyle', label: 'Lage', options: STYLES, initial: 'over' },
] as const

export function StrokeSection() {
  const { clip, changeProps, editClipProperties } = useClip()
  const stroke = strokeOf(clip)
  // Remembers the single stroke and the list together, so that switching the outline on again can
  // restore either form. Clips without an outline add nothing to remember.
  const last = useLastOfEach(
    'outline',
    (one) => strokeOf(one) && pick(shapePropsOf(one), ['stroke', 'strokes']),
  )
  // Merges the patch over the stroke in view, in the list or on its own, so callers pass just the
  // fields that change.
  const change = (patch: ClipStroke) => changeProps(restroked(clip, (own) => ({ ...own, ...patch })))
  const toggle = (isOn: boolean) => editClipProperties((one) => outlined(isOn, last(one)))
  return (
    <SearchableSection title="Kontur" icon="border_style">
      <CheckRow label="Kontur zeichnen" checked={Boolean(stroke)} onChange={toggle} />
      {stroke && (
        <>
          <StrokeColour stroke={stroke} change={change} />
          {!shapePropsOf(clip).strokes?.length && (
            <>
              {STROKE_ROWS.map((row) => (
                <ShapeNumberRow key={row.path} min={0} max={100} {...row} />
              ))}
              <Dashes stroke={stroke} change={change} />
              <Taper stroke={stroke} />
            </>
          )}
          {STROKE_CHOICES.map(({ name, initial, ...row }) => (
            <SelectRow
              key={name}
              {...row}
              value={stroke[name] ?? initial}
              onChange={(value) => change({ [name]: value })}
            />
          ))}
        </>
      )}
    </SearchableSection>
  )
}
