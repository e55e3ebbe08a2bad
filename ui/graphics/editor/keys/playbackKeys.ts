import type { GraphicCompBody } from '@/common/graphics'
import type { PlayheadClock } from '@/ui/editor/state'
import { editorSettings, matchesShortcut } from '@/ui/settings'
import { workAreaFrom } from '../editing/workArea'
import type { KeyPress } from './shortcut'

type Act = (playhead: PlayheadClock) => void

/** Who looks at single pictures wants the graphic to stand. */
const byFrames =
  (frames: number): Act =>
  (playhead) => {
    playhead.pause()
    playhead.seek(Math.max(0, playhead.getTime() + frames / playhead.fps))
  }

/** The keys by which the film editor plays and scrubs, also where the user has changed them. */
const PLAYBACK: Readonly<Record<string, Act>> = {
  'playback.prevFrame': byFrames(-1),
  'playback.nextFrame': byFrames(1),
  'playback.prevFrame5': byFrames(-5),
  'playback.nextFrame5': byFrames(5),
  'playback.start': (playhead) => playhead.seek(0),
  // Beyond the end: the composition's last frame is as far as it goes.
  'playback.end': (playhead) => playhead.seek(Number.MAX_SAFE_INTEGER),
  'playback.backward': (playhead) => playhead.shuttleReverse(),
  'playback.stop': (playhead) => playhead.shuttleStop(),
  'playback.forward': (playhead) => playhead.shuttleForward(),
}

/** In and Out are the ends of the work area here. */
const WORK_AREA: Readonly<
  Record<string, (comp: GraphicCompBody, time: number) => readonly [number, number]>
> = {
  'playback.setInPoint': (comp, time) => workAreaFrom(comp, 'start', time),
  'playback.setOutPoint': (comp, time) => workAreaFrom(comp, 'end', time),
  'playback.clearInOut': ({ duration }) => [0, duration],
}

const commandOf = (event: KeyPress, table: object) =>
  Object.keys(table).find((command) => matchesShortcut(event, editorSettings.getShortcut(command)))

export function workAreaOfKey(event: KeyPress, comp: GraphicCompBody, time: number) {
  const id = commandOf(event, WORK_AREA)
  return id ? WORK_AREA[id]!(comp, time) : null
}

/** Answers whether it was one of them. */
export function pressPlaybackKey(event: KeyPress, playhead: PlayheadClock): boolean {
  const id = commandOf(event, PLAYBACK)
  if (!id) return false
  PLAYBACK[id]!(playhead)
  return true
}
