import { useState } from 'react'
import { parseSvgPathData } from '@/common/graphics'
import { type ClipProps, SHAPE_TYPES } from '@/common/project'
import { SearchableSection } from '@/ui/editor/kit'
import { shapeToPathData } from '@/ui/render/shapes'
import { cx, leaveBeforePress } from '@/ui/shell/kit'
import { SelectRow, ShapeNumberRow } from './rows'
import { useShape } from './useShape'

const KINDS = Object.entries(SHAPE_TYPES).map(([value, { name, icon }]) => ({ value, label: name, icon }))

const fixed = { canBeKeyed: false, min: 0, unit: 'px' }

const Corners = ({ isStar }: { isStar: boolean }) => (
  <>
    <ShapeNumberRow
      path="shape.points"
      label={isStar ? 'Zacken' : 'Ecken'}
      {...fixed}
      unit=""
      min={3}
      max={40}
      fallback={isStar ? 5 : 6}
    />
    <ShapeNumberRow path="shape.outerRadius" label="Radius" {...fixed} min={1} max={1000} fallback={60} />
    <ShapeNumberRow path="shape.outerRoundness" label="Rundung" {...fixed} unit="%" max={100} fallback={0} />
    {isStar && (
      <>
        <ShapeNumberRow
          path="shape.innerRadius"
          label="Innerer Radius"
          {...fixed}
          min={1}
          max={1000}
          fallback={25}
        />
        <ShapeNumberRow
          path="shape.innerRoundness"
          label="Innere Rundung"
          {...fixed}
          unit="%"
          max={100}
          fallback={0}
        />
      </>
    )}
  </>
)

const LineEnds = () =>
  [
    ['startPoint.x', 'Beginn X', -200],
    ['startPoint.y', 'Beginn Y', 0],
    ['endPoint.x', 'Ende X', 200],
    ['endPoint.y', 'Ende Y', 0],
  ].map(([path, label, fallback]) => (
    <ShapeNumberRow
      key={path}
      path={`shape.${path}`}
      label={String(label)}
      {...fixed}
      min={-2000}
      max={2000}
      fallback={Number(fallback)}
    />
  ))

function Size({ kind }: { kind: string }) {
  const { props } = useShape()
  const { radiusX, radiusY } = props.shape ?? {}
  // Round shapes from the catalogue have radii in place of a size.
  if (kind === 'ellipse' && (radiusX || radiusY))
    return (
      <>
        <ShapeNumberRow path="shape.radiusX" label="Radius X" {...fixed} min={1} max={1000} fallback={50} />
        <ShapeNumberRow path="shape.radiusY" label="Radius Y" {...fixed} min={1} max={1000} fallback={50} />
      </>
    )
  return (
    <>
      <ShapeNumberRow path="shape.width" label="Breite" min={0} max={2000} unit="px" fallback={100} />
      <ShapeNumberRow path="shape.height" label="Höhe" min={0} max={2000} unit="px" fallback={100} />
      {kind === 'rectangle' && (
        <ShapeNumberRow path="shape.roundness" label="Eckenradius" min={0} max={500} unit="px" fallback={0} />
      )}
    </>
  )
}

/** The outline itself; it is taken over when it can be drawn. */
function PathText() {
  const { props, write } = useShape()
  const stored = props.shape?.pathData ?? ''
  const [typed, setTyped] = useState<string | null>(null)
  const isSound = (text: string) => Boolean(parseSvgPathData(text)?.length)
  const isWrong = typed !== null && !isSound(typed)
  return (
    <label className="flex flex-col gap-1 text-muted text-xs">
      Pfaddaten
      <textarea
        ref={leaveBeforePress}
        value={typed ?? stored}
        spellCheck={false}
        rows={3}
        onFocus={() => setTyped(stored)}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={() => {
          if (typed !== null && typed !== stored && isSound(typed)) write('shape.pathData', typed)
          setTyped(null)
        }}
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
  const { props, writeAll } = useShape()
  const kind = props.shape?.shapeType || 'rectangle'
  const choose = (shapeType: string) => {
    const change: ClipProps = { 'shape.shapeType': shapeType }
    // A free outline begins as what the shape was; a line shows nothing without a stroke.
    if (shapeType === 'path' && !props.shape?.pathData)
      change['shape.pathData'] = shapeToPathData(props.shape ?? {})
    if (shapeType === 'line' && !props.stroke) change.stroke = { color: '#ffffff', width: 3 }
    writeAll(change)
  }
  return (
    <SearchableSection title="Form" icon="category">
      <SelectRow label="Art" value={kind} options={KINDS} onChange={choose} />
      {(kind === 'polygon' || kind === 'star') && <Corners isStar={kind === 'star'} />}
      {(kind === 'rectangle' || kind === 'ellipse') && <Size kind={kind} />}
      {kind === 'line' && <LineEnds />}
      {kind === 'path' && <PathText />}
    </SearchableSection>
  )
}
