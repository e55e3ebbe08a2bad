import { useEffect, useMemo, useRef, useState } from 'react'
import type { CommandId } from '@/common/menu'
import { clipAt, type TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { formatTimecode } from '@/common/time'
import { useRunCommand } from '@/ui/editor/commands'
import { ResizeHandle } from '@/ui/editor/kit'
import { hushFilm } from '@/ui/editor/preview'
import { useDispatch, useEditor, useEditorSelector, useEditorView, usePlayheadTime } from '@/ui/editor/state'
import {
  InlineNumberField,
  PlainButton,
  PopoverSurface,
  Slider,
  SmallButton,
  usePopover,
  whenResized,
} from '@/ui/shell/kit'
import { anglesOf, columnsFor, cutAngleAt, MOST_ANGLES, shiftAt } from './angles'
import { MulticamAngleTile } from './MulticamAngleTile'

const MOST_FRAMES = 15

/** How long one camera's sound goes over into the next one's. */
function CrossfadeButton() {
  const dispatch = useDispatch()
  const frames = useEditorSelector((state) => state.multicamCrossfadeFrames)
  const { popover, trigger } = usePopover({ estimatedHeight: 96 })
  const change = (frames: number) =>
    dispatch({ type: 'SET_MULTICAM_CROSSFADE_SETTINGS', payload: { frames } })
  return (
    <>
      <PlainButton
        {...trigger}
        title="Audio-Crossfade-Einstellungen für Multicam-Schnitte"
        className="h-7 rounded-full px-2 text-muted text-xs hover:bg-text/8 hover:text-text"
      >
        XF
      </PlainButton>
      <PopoverSurface popover={popover} className="w-52 p-3 text-xs">
        <Slider label="Crossfade (frames)" max={MOST_FRAMES} value={frames} onChange={change} />
        <div className="mt-1 flex items-center justify-between text-muted">
          <span>Off</span>
          <InlineNumberField value={frames} unit="f" min={0} max={MOST_FRAMES} onChange={change} />
          <span>{MOST_FRAMES}f</span>
        </div>
      </PopoverSurface>
    </>
  )
}

function Timecode() {
  const time = usePlayheadTime({ maxHz: 10 })
  const fps = useEditorSelector((state) => state.fps)
  return <span className="font-mono text-muted text-xs">{formatTimecode(time, fps)}</span>
}

/** Takes its room from the program monitor before it. */
function PanelResizer() {
  const { updateLayout } = useEditor()
  return (
    <ResizeHandle
      axis="x"
      label="Breite der Kameras"
      target={(handle) => handle.nextElementSibling}
      direction={-1}
      min={288}
      max={(handle) => (handle.parentElement?.clientWidth ?? 0) * 0.7}
      onResize={(multicamWidth) => updateLayout({ multicamWidth })}
    />
  )
}

/** How many cameras lie beside each other in an element of this size. */
function useColumns(angles: number) {
  const ref = useRef<HTMLDivElement>(null)
  const [columns, setColumns] = useState(1)
  useEffect(() => {
    if (!ref.current) return
    return whenResized(ref.current, ([entry]) => setColumns(columnsFor(angles, entry!.contentRect)))
  }, [angles])
  return { ref, columns }
}

/** All cameras of a multicam sequence at once; a click cuts to one of them while recording. */
export function MulticamPanel() {
  const dispatch = useDispatch()
  const run = useRunCommand()
  const time = usePlayheadTime({ maxHz: 10 })
  const cameras = useEditorSelector(anglesOf, shallowEqual)
  const shift = useEditorSelector((state) => shiftAt(state, time))
  const angles = useMemo(() => {
    const beside = (clip: TimelineClip) => ({ ...clip, start: clip.start + shift })
    return cameras.map((camera) => ({ ...camera, clips: camera.clips.map(beside) }))
  }, [cameras, shift])
  const isRecording = useEditorSelector((state) => Boolean(state.multicamRecording?.active))
  const [chosen, setChosen] = useState<string | null>(null)
  /** The camera that is listened to in place of the film, until it is clicked again. */
  const heard = isRecording ? null : (angles.find(({ id }) => id === chosen)?.id ?? null)
  useEffect(() => {
    hushFilm(heard !== null)
    return () => hushFilm(false)
  }, [heard])
  /** What the sequence is cut to at the playhead. */
  const cutTo = useEditorSelector((state) => cutAngleAt(state, time))
  const width = useEditorView(({ currentLayout }) => currentLayout.multicamWidth)
  const shown = angles.slice(0, MOST_ANGLES)
  const { ref, columns } = useColumns(shown.length)
  if (shown.length === 0) return null

  const activeId = heard ?? cutTo ?? shown[0]!.id
  const choose = (id: string, at: number) => {
    setChosen(isRecording || id === chosen ? null : id)
    if (isRecording) run(`playback.multicam${at + 1}` as CommandId)
  }
  const toggle = () =>
    isRecording
      ? dispatch({ type: 'STOP_MULTICAM_RECORDING' })
      : dispatch({ type: 'START_MULTICAM_RECORDING', payload: { compositionId: null, outputTrackId: null } })
  return (
    <>
      <PanelResizer />
      <section
        aria-label="Multicam"
        className="flex min-w-72 flex-col gap-2 p-2"
        style={{ flex: width ? `0 1 ${width}px` : 1 }}
      >
        <header className="flex h-7 shrink-0 items-center gap-2">
          <Timecode />
          <span className="flex-1" />
          {isRecording && <span className="animate-pulse font-semibold text-error text-xs">REC</span>}
          <SmallButton
            variant="ghost"
            title={
              isRecording
                ? 'Stop multicam recording'
                : 'Start multicam recording (switch angles with 1-9 keys)'
            }
            onClick={toggle}
          >
            {isRecording ? 'STOP' : 'REC'}
          </SmallButton>
          <CrossfadeButton />
        </header>
        <div
          ref={ref}
          className="grid min-h-0 flex-1 auto-rows-fr gap-1"
          style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
        >
          {shown.map((angle, i) => (
            <MulticamAngleTile
              key={angle.id}
              angle={angle}
              clip={clipAt(angle, time) ?? angle.clips[0]!}
              number={i + 1}
              isActive={angle.id === activeId}
              isHeard={angle.id === heard}
              isRecording={isRecording}
              onChoose={() => choose(angle.id, i)}
            />
          ))}
          {Array.from({ length: columns * Math.ceil(shown.length / columns) - shown.length }, (_, i) => (
            <span key={i} className="grid place-items-center rounded bg-text/5 text-muted text-xs">
              Empty
            </span>
          ))}
        </div>
      </section>
    </>
  )
}
