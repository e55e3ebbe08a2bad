/*
 * Lets the user choose the kind of a shape and edit the measures that belong to that kind. The
 * stored kind picks a set of number rows, which read and write by their path below "shape.". A
 * path has no such rows and gets a text field for its outline. Choosing another kind goes to all
 * clips that are meant, while the rows shown follow the clip in view.
 */
import type { ComponentProps } from 'react'
import { type ClipShape, parseSvgPathData } from '@/common/graphics'
import { SHAPE_TYPES } from '@/common/project'
import { SearchableSection } from '@/ui/editor/kit'
import { cx, useTypedText } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { SelectRow, ShapeNumberRow } from './rows'
import { kindAction } from './shapeEdits'
import { useShape } from './useShape'

/**
 * The key of an entry is the value stored as shapeType; name and icon are just for display.
 */
const KINDS = Object.entries(SHAPE_TYPES).map(([value, { name, icon }]) => ({ value, label: name, icon }))

type Range = Partial<Pick<ComponentProps<typeof ShapeNumberRow>, 'min' | 'max' | 'unit' | 'canBeKeyed'>>

/**
 * The range is spread after the defaults and so replaces them: PERCENT turns 0 to 1000 px into 0
 * to 100 %, and RADIUS raises just the minimum to 1. The fallback comes last and is no part of
 * Range.
 */
const row = (name: string, label: string, fallback: number, range: Range) => (
  <ShapeNumberRow
    key={name}
    path={`shape.${name}`}
    label={label}
    canBeKeyed={false}
    min={0}
    max={1000}
    unit="px"
    {...range}
    fallback={fallback}
  />
)

const COUNT = { min: 3, max: 40, unit: '' }
const RADIUS = { min: 1 }
const PERCENT = { max: 100, unit: '%' }
const PLACE = { min: -2000, max: 2000 }
/**
 * Sizes are the rows here that may have keyframes; the others keep the canBeKeyed={false} of row.
 */
const KEYED = { max: 2000, canBeKeyed: true }

/** What can be set of a kind of shape. */
function rowsFor(kind: string, { radiusX, radiusY }: ClipShape) {
  const radii = [row('outerRadius', 'Radius', 60, RADIUS), row('outerRoundness', 'Rundung', 0, PERCENT)]
  const size = [row('width', 'Breite', 100, KEYED), row('height', 'Höhe', 100, KEYED)]
  if (kind === 'polygon') return [row('points', 'Ecken', 6, COUNT), ...radii]
  if (kind === 'star')
    return [
      row('points', 'Zacken', 5, COUNT),
      ...radii,
      row('innerRadius', 'Innerer Radius', 25, RADIUS),
      row('innerRoundness', 'Innere Rundung', 0, PERCENT),
    ]
  if (kind === 'line')
    return [
      row('startPoint.x', 'Beginn X', -200, PLACE),
      row('startPoint.y', 'Beginn Y', 0, PLACE),
      row('endPoint.x', 'Ende X', 200, PLACE),
      row('endPoint.y', 'Ende Y', 0, PLACE),
    ]
  // Spreading KEYED first keeps the corner radius keyable, while its maximum drops from 2000 to
  // 500.
  if (kind === 'rectangle') return [...size, row('roundness', 'Eckenradius', 0, { ...KEYED, max: 500 })]
  // Round shapes from the catalogue have radii in place of a size.
  if (kind === 'ellipse' && (radiusX || radiusY))
    return [row('radiusX', 'Radius X', 50, RADIUS), row('radiusY', 'Radius Y', 50, RADIUS)]
  // An ellipse gets here when both radii are missing or 0, and then shows width and height. A path
  // or an unknown kind gives null, which draws nothing.
  return kind === 'ellipse' ? size : null
}

/** The outline itself; it is taken over when it can be drawn. */
function PathText() {
  const { props, write } = useShape()
  const stored = props.shape?.pathData ?? ''
  // Text without a single drawable segment, the empty text included, does not count as a path.
  const isSound = (text: string) => Boolean(parseSvgPathData(text)?.length)
  // Unsound text stops at the && and is never written, so the stored outline stays as it was while
  // someone is halfway through typing.
  const field = useTypedText(
    stored,
    (text) => isSound(text) && write('shape.pathData', text),
    () => false,
  )
  // Compared with the stored text first, so that a path with no data yet shows no error before
  // anything is typed.
  const isWrong = field.value !== stored && !isSound(field.value)
  return (
    <label className="flex flex-col gap-1 text-muted text-xs">
      Pfaddaten
      <textarea
        {...field}
        spellCheck={false}
        rows={3}
        className={cx(
          'resize-y rounded-md border bg-text/5 p-1.5 font-mono text-[11px] text-text outline-none focus:border-accent',
          isWrong ? 'border-error/60' : 'border-line',
        )}
      />
      {isWrong && <span className="text-error">Das ist kein Pfad, der sich zeichnen lässt.</span>}
    </label>
  )
}

export function GeometrySection() {
  const { props } = useShape()
  const { applyEach, meant } = useClip()
  // An empty shapeType counts as missing here too, because of || in place of ??.
  const kind = props.shape?.shapeType || 'rectangle'
  // Clips of other types give an empty list, which flatMap drops, so a mixed selection changes its
  // shapes alone and in one call.
  const choose = (shapeType: string) =>
    applyEach(meant().flatMap((one) => (one.type === 'shape' ? kindAction(one, shapeType) : [])))
  return (
    <SearchableSection title="Form" icon="category">
      <SelectRow label="Art" value={kind} options={KINDS} onChange={choose} />
      {rowsFor(kind, props.shape ?? {})}
      {kind === 'path' && <PathText />}
    </SearchableSection>
  )
}
