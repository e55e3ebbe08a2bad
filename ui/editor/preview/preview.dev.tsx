import { useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { type EditorAction, editorInitialState, editorReducer } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { createStore, shallowEqual } from '@/common/store'
import {
  EditorContext,
  type EditorContextValue,
  PlayheadClock,
  PlayheadContext,
  SOUND_ON_ITS_WAY,
  useEditorSelector,
  usePlayheadContext,
  usePlayheadStatus,
  usePlayheadTime,
} from '@/ui/editor/state'
import { PreviewPanel } from '.'
import { listen } from './audio/recorder.dev'
import { nextAnimationFrame } from './frames/presented'
import type { PreviewExportApi } from './panel/props'

const state = createStore<EditorState>(editorInitialState)
const clock = new PlayheadClock({ startsAfter: SOUND_ON_ITS_WAY })
const exporting = createStore(false)

const editor = {
  getState: state.get,
  subscribe: state.subscribe,
  dispatch: (action: EditorAction) => state.set((current) => editorReducer(current, action)),
  playhead: clock,
} as EditorContextValue

/** What tests and people at the console drive the page with. */
const control = {
  clock,
  api: null as PreviewExportApi | null,
  show(changes: Partial<EditorState>, exportMode = false) {
    const ends = (changes.tracks ?? []).flatMap(({ clips }) =>
      clips.map((clip) => clip.start + clip.duration),
    )
    clock.pause()
    clock.setDuration(Math.max(0, ...ends))
    clock.setFPS(changes.fps ?? 30)
    flushSync(() => {
      exporting.set(exportMode)
      state.set({ ...editorInitialState, ...changes })
    })
  },
  /** Changes the state without a pause. */
  change: (changes: Partial<EditorState>) => state.set((current) => ({ ...current, ...changes })),
  seek: (time: number) => flushSync(() => clock.seek(time)),
  /** A machine under load may show the last picture for a while. */
  async onScreen() {
    for (let frame = 0; frame < 3; frame++) await nextAnimationFrame()
  },
  listen: (from: number, seconds: number) => listen(clock, from, seconds),
}
Object.assign(globalThis, { preview: control })

function Preview() {
  const { seek, play, pause, getClockAnchor } = usePlayheadContext()
  const time = usePlayheadTime()
  const playing = usePlayheadStatus(({ playing }) => playing)
  const rate = usePlayheadStatus(({ playbackRate }) => playbackRate)
  const exportMode = useSyncExternalStore(exporting.subscribe, exporting.get)
  const [register] = useState(() => (api: PreviewExportApi) => {
    control.api = api
  })
  const shown = useEditorSelector(
    ({ tracks, media, fps, canvasSettings }) => ({ tracks, media, fps, canvasSettings }),
    shallowEqual,
  )
  return (
    <PreviewPanel
      {...shown}
      key={String(exportMode)}
      exportMode={exportMode}
      registerExportApi={register}
      currentTime={time}
      playing={playing}
      playbackRate={rate}
      getClockAnchor={getClockAnchor}
      onSeek={seek}
      onPlay={play}
      onPause={pause}
    />
  )
}

export default function PreviewPage() {
  return (
    <EditorContext value={editor}>
      <PlayheadContext value={clock}>
        <Preview />
      </PlayheadContext>
    </EditorContext>
  )
}
