/*
 * Lets a hand paint on a clip's picture with a brush, copy another part of it or erase what was
 * painted. A press begins a line, moves lengthen it, and the release turns it into one stroke that
 * is dispatched for the clip. Places are held in percent of the picture and turned into canvas
 * places for drawing. With the clone tool a press may instead choose the source, and the first
 * stroke after that fixes the distance that later strokes copy over.
 */
import { type PointerEvent, useState } from 'react'
import { hundredths } from '@/common/basics'
import type { PaintStroke, Point } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { choicesOf, IconButton, SegmentedControl, SelectField, Slider } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import { listOf } from '../CanvasDrawing'
import { HandSurface, type HandToolProps, iconOptions, useWorkedClip, type WorkedClip } from './HandTool'
import { paintedFrames } from './paintedFrames'
import { useStroke } from './useStroke'

const TOOLS = [
  { value: 'brush', icon: 'brush', title: 'Pinsel: malt mit einer Farbe' },
  {
    value: 'clone',
    icon: 'approval',
    title: 'Klonen: malt mit einer anderen Stelle des Bildes; mit Alt wählst du sie neu',
  },
  { value: 'eraser', icon: 'ink_eraser', title: 'Radierer: entfernt Gemaltes, nie das Bild' },
] as const

/**
 * Only `range` makes `paintedFrames` add a frame range; the other two store just the picture
 * painted on beside the duration.
 */
const DURATIONS = choicesOf({ all: 'Ganzer Clip', range: 'Ab diesem Bild', single: 'Nur dieses Bild' })

const SETTINGS = [
  { key: 'size', label: 'Größe', min: 0.2, max: 25, step: 0.1 },
  { key: 'hardness', label: 'Härte', min: 0, max: 100, step: 1 },
  { key: 'opacity', label: 'Deckkraft', min: 1, max: 100, step: 1 },
] as const

export function PaintTool(props: HandToolProps) {
  const worked = useWorkedClip('paint', props)
  // The key mounts a new surface for another clip, so a line begun on one clip can't end on the
  // next.
  return worked ? <PaintSurface key={worked.clip.id} {...props} {...worked} /> : null
}

/**
 * Size is percent of the picture's width. Flow has no control here and goes into each stroke as it
 * stands.
 */
const FIRST_BRUSH = { size: 2, hardness: 80, opacity: 100, flow: 100, color: '#ff3b30' }

function PaintSurface({ clip, space, canvas, scale, pan }: HandToolProps & WorkedClip) {
  const { dispatch, getState } = useEditor()
  const [tool, setTool] = useKept<(typeof TOOLS)[number]['value']>('paint tool', 'brush')
  const [brush, setBrush] = useKept('paint brush', FIRST_BRUSH)
  const [durationType, setDurationType] = useKept<PaintStroke['durationType']>('painted for', 'all')
  const [pointer, setPointer] = useState<Point | null>(null)
  /** Where the copied picture comes from; strokes after the first go on beside it. */
  const [source, setSource] = useKept<Point | null>(`paint source ${clip.id}`, null)
  // From the place painted to the place copied; null until the first stroke after a source was
  // chosen.
  const [offset, setOffset] = useKept<Point | null>(`paint offset ${clip.id}`, null)

  const stroke = useStroke()
  const changeBrush = (changes: Partial<typeof brush>) => setBrush({ ...brush, ...changes })

  // With the clone tool, Alt or a missing source makes this press choose the source. No line
  // begins then, so the moves and the release after it find no points and leave the clip alone.
  function press(place: Point, { altKey }: PointerEvent) {
    const at = space.toPicture(place)
    if (tool === 'clone' && (altKey || !source)) {
      setSource(at)
      // Without this the old distance would stay in force, since it is measured only while there
      // is none.
      setOffset(null)
      return
    }
    // A source at 30, 40 and a first press at 50, 45 give -20, -5; a later stroke from 60, 45 then
    // copies from 40, 40.
    if (tool === 'clone' && source && !offset) setOffset({ x: source.x - at.x, y: source.y - at.y })
    stroke.begin(at)
  }
  function move(place: Point) {
    const at = space.toPicture(place)
    setPointer(at)
    stroke.follow(at)
  }
  function end() {
    // Takes the points out of the stroke, so a release without a line stores nothing.
    const points = stroke.end()
    if (!points.length) return
    stroke.drop()
    // A press without a way leaves a dot.
    const way = points.length > 1 ? points : [points[0]!, { ...points[0]!, x: points[0]!.x + 0.01 }]
    const painting: PaintStroke = {
      ...paintedFrames(clip, getState().fps, durationType),
      tool,
      brush,
      points: way.map(({ x, y }) => ({ x: hundredths(x), y: hundredths(y) })),
    }
    // The distance is stored, not the place of the source; `press` sets it as a clone line begins.
    if (tool === 'clone') painting.cloneSource = offset!
    dispatch({ type: 'ADD_PAINT_STROKE', payload: { clipId: clip.id, stroke: painting } })
  }
  function clear() {
    dispatch({ type: 'CLEAR_PAINT_STROKES', payload: { clipId: clip.id } })
    globalToast.info('Alles Gemalte ist entfernt. Rückgängig holt es zurück.')
  }

  const size = (brush.size / 100) * space.width
  const unit = 1 / scale
  // The cross goes along with the pointer once the distance is fixed, and rests on the source
  // before that.
  const copied =
    tool === 'clone' && (offset && pointer ? { x: pointer.x + offset.x, y: pointer.y + offset.y } : source)
  const [tip, mark] = [pointer, copied].map((place) => place && space.toCanvas(place))
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="paint-tool"
      className="cursor-crosshair"
      hint={tool === 'clone' && !source ? 'Klicke auf die Stelle, die kopiert wird' : null}
      onPress={press}
      onMove={move}
      onPointerUp={end}
      onPointerCancel={stroke.drop}
      controls={
        <>
          <SegmentedControl
            ariaLabel="Malwerkzeug"
            value={tool}
            options={iconOptions(TOOLS)}
            onChange={setTool}
          />
          {tool === 'brush' && (
            <input
              type="color"
              aria-label="Farbe des Pinsels"
              value={brush.color}
              onChange={(event) => changeBrush({ color: event.target.value })}
              className="h-7 w-8 cursor-pointer rounded-full border border-line bg-transparent p-0.5"
            />
          )}
          <IconButton
            icon="delete"
            disabled={!clip.paintStrokes?.length}
            title="Alles Gemalte entfernen"
            onClick={clear}
          />
        </>
      }
      settings={
        <>
          {SETTINGS.map(({ key, label, ...range }) => (
            <Slider
              key={key}
              layout="inline"
              label={label}
              {...range}
              value={brush[key]}
              onChange={(value) => changeBrush({ [key]: value })}
            />
          ))}
          <SelectField
            aria-label="Dauer des Gemalten"
            value={durationType}
            options={DURATIONS}
            onChange={({ target }) => setDurationType(target.value as typeof durationType)}
          />
        </>
      }
    >
      {stroke.drawn.length > 0 && (
        <polyline
          points={listOf(stroke.drawn.map(space.toCanvas))}
          fill="none"
          stroke={tool === 'brush' ? brush.color : '#fff'}
          strokeOpacity={tool === 'brush' ? brush.opacity / 100 : 0.4}
          strokeWidth={size}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      )}
      {tip && (
        <circle cx={tip.x} cy={tip.y} r={size / 2} className="fill-none stroke-white" strokeWidth={unit} />
      )}
      {mark && (
        <path
          transform={`translate(${mark.x} ${mark.y}) scale(${unit})`}
          d="M-8 0H8M0 -8V8"
          className="stroke-accent"
          strokeWidth={2}
        />
      )}
    </HandSurface>
  )
}
