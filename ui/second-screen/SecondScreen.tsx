/*
 * Runs the page on the second screen, which mirrors the editor's preview and edits nothing.
 * Messages from the channel land in follow, which writes the project to a store and the playhead
 * to a clock, both shared by the whole module. The components read them through the same contexts
 * as in the editor and hand them to PreviewPanel. Sound data goes the other way round: the page
 * asks with a number, and the reply with that number settles the promise. showSecondScreen sets it
 * all up before the first render.
 */
import { useEffect, useMemo, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { editorInitialState } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { createStore, shallowEqual } from '@/common/store'
import { PreviewPanel, type ReadSound } from '@/ui/editor/preview'
import {
  EditorContext,
  type EditorContextValue,
  PlayheadClock,
  PlayheadContext,
  useEditorSelector,
  usePlayheadStatus,
  usePlayheadTime,
} from '@/ui/editor/state'
import { limitPictures } from '@/ui/render/expressions'
import { type FromScreen, openChannel, type ToScreen } from './channel'
import { followPlayhead } from './follow'

const NAMED_MS = 3000

const state = createStore<EditorState>(editorInitialState)
const clock = new PlayheadClock()

/** An editor that only shows. */
const editor = {
  getState: state.get,
  subscribe: state.subscribe,
  // Changes come from the first window alone, so edits go nowhere here. The cast hides that the
  // other context fields are missing: what is rendered below must do without them.
  dispatch: () => {},
  apply: () => {},
  playhead: clock,
} as Partial<EditorContextValue> as EditorContextValue

/** Whoever goes from one project to the next keeps the window; without a project it would stay black. */
const NEXT_PROJECT_MS = 5000

/** Shows what the first window tells; answers how to hear what its pictures move with. */
function follow(): ReadSound {
  // Runs from 'closed' until the next state, which calls the closing off.
  let leaving: ReturnType<typeof setTimeout> | undefined
  const listening = new Map<number, (samples: Float32Array) => void>()
  let requests = 0
  const channel = openChannel<FromScreen, ToScreen>((message) => {
    if (message.kind === 'state') {
      clearTimeout(leaving)
      // Starts from the initial state each time, so a field that a message lacks goes back to its
      // default and keeps nothing of the previous project.
      const next = { ...editorInitialState, ...message.state }
      clock.setDuration(next.projectDuration)
      clock.setFPS(next.fps || 30)
      state.set(next)
    } else if (message.kind === 'playhead') followPlayhead(clock, message.playhead)
    else if (message.kind === 'sound') {
      // Replies are paired by number; one that nobody waits for is passed over.
      listening.get(message.request)?.(message.samples)
      listening.delete(message.request)
    } else if (message.kind === 'closed') {
      state.set(editorInitialState)
      leaving = setTimeout(() => window.close(), NEXT_PROJECT_MS)
    } else channel.send({ kind: 'here' })
  })
  // Announces the page, so that a sender already listening can answer with state and playhead.
  channel.send({ kind: 'here' })
  addEventListener('pagehide', () => channel.send({ kind: 'gone' }))
  return (from, seconds) =>
    new Promise((resolve) => {
      // The number is stored before the question goes out, so a reply finds its resolver. The
      // promise settles when that reply comes.
      const request = ++requests
      listening.set(request, resolve)
      channel.send({ kind: 'sound?', request, from, seconds })
    })
}

function Picture({ readSound }: { readSound: ReadSound }) {
  const time = usePlayheadTime()
  const playing = usePlayheadStatus((status) => status.playing)
  const rate = usePlayheadStatus(({ playbackRate }) => playbackRate)
  // The selector builds a new object each time; shallowEqual keeps the old one while its four
  // fields are unchanged, which also keeps readNow the same.
  const shown = useEditorSelector(
    ({ tracks, media, fps, canvasSettings }) => ({ tracks, media, fps, canvasSettings }),
    shallowEqual,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each edit something else may be heard
  const readNow = useMemo<ReadSound>(() => (from, seconds) => readSound(from, seconds), [shown])
  return (
    <PreviewPanel
      {...shown}
      readSound={readNow}
      currentTime={time}
      playing={playing}
      playbackRate={rate}
      getClockAnchor={clock.getClockAnchor}
    />
  )
}

function SecondScreen({ readSound }: { readSound: ReadSound }) {
  const [isNamed, setNamed] = useState(true)
  useEffect(() => {
    // The third argument is passed on to setNamed, so the label goes after three seconds.
    const timer = setTimeout(setNamed, NAMED_MS, false)
    return () => clearTimeout(timer)
  }, [])
  return (
    <EditorContext value={editor}>
      <PlayheadContext value={clock}>
        <div className="pointer-events-none fixed inset-0 bg-black">
          <Picture readSound={readSound} />
        </div>
        {isNamed && (
          <p className="fixed top-2 left-3 z-10 font-mono text-[11px] text-muted">External Display Output</p>
        )}
      </PlayheadContext>
    </EditorContext>
  )
}

/** Only silent films may play in a window that nobody has clicked; the first window is heard anyway. */
function playSilently() {
  const { prototype } = HTMLMediaElement
  const muted = Object.getOwnPropertyDescriptor(prototype, 'muted')!
  // Taken before it is replaced below, or the new play would call itself.
  const { play } = prototype
  Object.defineProperty(prototype, 'muted', {
    ...muted,
    // Whatever value is assigned, the element is muted; reading still goes through the original
    // getter.
    set(this: HTMLMediaElement) {
      muted.set!.call(this, true)
    },
  })
  // Covers elements whose muted was never assigned.
  prototype.play = function () {
    this.muted = true
    return play.call(this)
  }
}

export function showSecondScreen() {
  // This and the muting come before the render, so that they hold for the first media element.
  limitPictures()
  playSilently()
  const readSound = follow()
  document.body.style.cursor = 'none'
  addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') window.close()
  })
  createRoot(document.getElementById('root')!).render(<SecondScreen readSound={readSound} />)
}
