/*
 * Edits the speed of a clip as a curve over its length. The section owns the visible window and
 * the selected point and hands both to the graph, the scroll bar, the zoom buttons and the chips,
 * so that they agree. The curve itself lives in the clip: each edit goes out through `send` and
 * comes back by `useClipSpeed`. Presets and the reset pass through `replace`, which also drops the
 * selection.
 */
import { type PointerEvent, useState } from 'react'
import type { SpeedCurve, SpeedPoint } from '@/common/project'
import { formatSpeedRate } from '@/common/speed'
import { FixedSection } from '@/ui/editor/kit'
import { cx, Dropdown, holdPointer, IconButton, PlainButton, type Spot } from '@/ui/shell/kit'
import { ArmedButton } from './ArmedButton'
import { SpeedGraph } from './SpeedGraph'
import {
  type CurveWindow,
  movedWindow,
  presetOfCurve,
  SPEED_CURVE_PRESETS,
  WHOLE,
  zoomedWindow,
} from './scale'
import { useClipSpeed } from './useClipSpeed'

const CUSTOM = '__custom'
/**
 * One click narrows or widens the window by this factor. Both directions use the same one, so a
 * click in and a click out cancel each other, short of the limits: 1 to 0.714 and back to 1.
 */
const ZOOM = 1.4

/**
 * Two points are the least a curve has here: the start and the end, which the graph doesn't let
 * go.
 */
const flatCurve = (rate: number): SpeedCurve => ({
  points: [0, 1].map((t) => ({ t, v: rate })),
  easing: 'linear',
})

/** A bar under a graph that shows and moves the part that is seen. */
function ScrollBar({ view, onView }: { view: CurveWindow; onView: (view: CurveWindow) => void }) {
  const span = view.t1 - view.t0
  const press = (event: PointerEvent) => {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    // Share of the bar's width, below 0 or above 1 once the pointer leaves the bar; `movedWindow`
    // limits the result.
    const placeOf = ({ clientX }: Spot) => (clientX - left) / width
    const at = placeOf(event)
    // The distance from the window's start to the pointer, kept through the drag. A press beside
    // the thumb takes it by its middle: with a window of 0.2 to 0.6, a press at 0.9 gives a grip
    // of 0.2 and asks for a start of 0.7, which is limited to 0.6.
    const grip = at >= view.t0 && at <= view.t1 ? at - view.t0 : span / 2
    // Measures from the window as it was at the press, so the steps of a drag don't add up.
    const drag = (now: Spot) => onView(movedWindow(view, placeOf(now) - grip - view.t0))
    // Runs once for the press itself, so that a click without a drag moves the window too.
    drag(event)
    holdPointer(event, drag)
  }
  return (
    <div
      title="Ziehen zum Verschieben"
      onPointerDown={press}
      className="relative h-2 cursor-grab touch-none rounded-full bg-text/8"
    >
      <span
        className="absolute inset-y-0 rounded-full bg-text/30"
        style={{ left: `${view.t0 * 100}%`, width: `${span * 100}%` }}
      />
    </div>
  )
}

export function SpeedCurveSection() {
  const { speed, sourceLength, change } = useClipSpeed()
  const [view, setView] = useState(WHOLE)
  const [selected, setSelected] = useState<number | null>(null)
  // A clip at a fixed rate is drawn as a level line at that rate. Looking at it changes nothing;
  // the first edit is what switches the clip to curve mode.
  const curve = speed.mode === 'curve' && speed.curve ? speed.curve : flatCurve(speed.rate)
  const isSmooth = curve.easing === 'smooth'
  // Compares points only, not the easing, so a preset keeps its name when smoothing is switched.
  const preset = presetOfCurve(curve)
  // A changed curve is the clip's own: it no longer plays a part of the one before.
  const send = ({ points, easing }: SpeedCurve) => change({ mode: 'curve', curve: { points, easing } })
  const replace = (next: SpeedCurve) => {
    // The selection is an index, which would mean another point, or none, in the new curve.
    setSelected(null)
    // A copy, so the clip never shares its points with the list of presets.
    send(structuredClone(next))
  }
  // A little below 1, because zooming in and out again may leave a rounding remainder that should
  // still count as the whole curve.
  const zoomedIn = view.t1 - view.t0 < 0.999
  // A window of a quarter of the clip reads as 4×. Up to about 2 one decimal is shown, as in 1.4×,
  // and whole numbers beyond.
  const factor = 1 / (view.t1 - view.t0)
  // A point at 0.25 reads "2.00s" with 8 seconds of source, and "25%" while the length is unknown.
  const chipOf = ({ t, v }: SpeedPoint) =>
    `${sourceLength > 0 ? `${(t * sourceLength).toFixed(2)}s` : `${Math.round(t * 100)}%`}: ${formatSpeedRate(v)}`
  const button = (icon: string, title: string, onClick: () => void, disabled = false) => (
    <IconButton size="xs" {...{ icon, title, onClick, disabled }} />
  )
  return (
    <FixedSection
      title="Geschwindigkeitskurve"
      icon="show_chart"
      actions={
        <>
          <Dropdown
            title="Kurven-Vorlage"
            aria-label="Kurven-Vorlage"
            className="h-7! max-w-36"
            width="w-48"
            placeholder="Eigene"
            value={preset?.id ?? CUSTOM}
            options={[
              ...(preset ? [] : [{ value: CUSTOM, label: 'Eigene' }]),
              ...SPEED_CURVE_PRESETS.map(({ id, nameDe, description }) => ({
                value: id,
                label: nameDe,
                title: description,
              })),
            ]}
            onChange={({ value }) => {
              // "Eigene" matches no preset, so picking it leaves the curve untouched.
              const chosen = SPEED_CURVE_PRESETS.find(({ id }) => id === value)
              if (chosen) replace(chosen.curve)
            }}
          />
          <IconButton
            icon="line_curve"
            size="xs"
            active={isSmooth}
            title={isSmooth ? 'Glatt — auf Linear schalten' : 'Linear — auf Glatt schalten'}
            aria-label="Interpolation umschalten"
            onClick={() => send({ ...curve, easing: isSmooth ? 'linear' : 'smooth' })}
          />
          <ArmedButton
            icon="restart_alt"
            title="Kurve zurücksetzen"
            question="Kurve wirklich zurücksetzen? Nochmal klicken"
            onConfirm={() => replace(flatCurve(1))}
          />
        </>
      }
    >
      <SpeedGraph
        curve={curve}
        length={sourceLength}
        view={view}
        onView={setView}
        selected={selected}
        onSelect={setSelected}
        onChange={(points) => send({ ...curve, points })}
      />
      {zoomedIn && <ScrollBar view={view} onView={setView} />}
      <div className="flex items-center justify-end gap-0.5">
        {button('zoom_out', 'Herauszoomen', () => setView(zoomedWindow(view, ZOOM)), !zoomedIn)}
        <span className="w-9 text-center text-[11px] text-muted tabular-nums">
          {factor.toFixed(factor < 2.001 ? 1 : 0)}×
        </span>
        {button('zoom_in', 'Hineinzoomen', () => setView(zoomedWindow(view, 1 / ZOOM)))}
        {button('fit_screen', 'Ganze Kurve anzeigen', () => setView(WHOLE), !zoomedIn)}
      </div>
      {curve.points.length > 2 && (
        <div className="flex flex-col gap-1">
          <span className="text-[11px] text-muted">Kontrollpunkte ({curve.points.length})</span>
          <div className="flex flex-wrap gap-1">
            {curve.points.map((point, index) => (
              <PlainButton
                key={index}
                aria-pressed={index === selected}
                onClick={() => setSelected(index)}
                className={cx(
                  'h-6 rounded px-1.5 text-[11px] tabular-nums',
                  index === selected ? 'bg-accent/20 text-accent' : 'bg-text/6 text-muted hover:text-text',
                )}
              >
                {chipOf(point)}
              </PlainButton>
            ))}
          </div>
        </div>
      )}
    </FixedSection>
  )
}
