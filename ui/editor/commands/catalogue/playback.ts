import type { EditorState } from '@/common/project'
import type { CommandClock, CommandContext, CommandDefinition } from '../context'
import { multicamAngleCommand, playRange, startPlayback } from '../plans'
import {
  commandTime,
  contextTime,
  frameRate,
  frameTime,
  nextEditPoint,
  previousEditPoint,
  projectDuration,
  seekAction,
} from '../targeting'
import { inCategory } from './inCategory'

const AROUND_S = 2

const notTrimming = (state: EditorState) => !state.trimMode?.active

const onClock =
  (act: (clock: CommandClock) => void) =>
  ({ playhead }: CommandContext) => {
    if (playhead) act(playhead)
  }

/** Shows the place also when the playhead stands there already and only the timeline was scrolled away. */
function goTo({ playhead, ui }: CommandContext, time: number) {
  playhead?.seek(time)
  ui?.zoom?.bringIntoView?.(time)
}

const showMark =
  (mark: 'timelineInPoint' | 'timelineOutPoint'): CommandDefinition['run'] =>
  ({ getState, ui }) =>
    ui?.zoom?.bringIntoView?.(getState()[mark]!)

/** Who looks at single pictures wants the film to stand, and to go on from there later. */
const byFrame = (step: 'stepBackward' | 'stepForward') =>
  onClock((clock) => {
    clock.pause()
    clock[step]()
  })

const jumpFrames =
  (frames: number): CommandDefinition['run'] =>
  (context, args) =>
    context.playhead?.seek(contextTime(context, args) + frames / frameRate(context.getState()))

const commands = inCategory('Wiedergabe', [
  {
    id: 'playback.play',
    keys: 'Space',
    label: 'Wiedergabe / Pause',
    run: (context) => (context.playhead?.playing ? context.playhead.pause() : startPlayback(context)),
  },
  {
    id: 'playback.backward',
    keys: 'J',
    label: 'Rückwärts (K halten: ein Frame zurück)',
    enabled: notTrimming,
    run: ({ playhead }, { kHeld }) => (kHeld ? playhead?.stepBackward() : playhead?.shuttleReverse()),
  },
  { id: 'playback.stop', keys: 'K', label: 'Stopp', run: onClock((clock) => clock.pause()) },
  {
    id: 'playback.forward',
    keys: 'L',
    label: 'Vorwärts (K halten: ein Frame vor)',
    enabled: notTrimming,
    run: ({ playhead }, { kHeld }) => (kHeld ? playhead?.stepForward() : playhead?.shuttleForward()),
  },
  {
    id: 'playback.prevFrame',
    keys: 'ArrowLeft',
    label: 'Vorheriges Frame',
    run: byFrame('stepBackward'),
  },
  {
    id: 'playback.nextFrame',
    keys: 'ArrowRight',
    label: 'Nächstes Frame',
    run: byFrame('stepForward'),
  },
  { id: 'playback.prevFrame5', keys: 'Shift+ArrowLeft', label: '5 Frames zurück', run: jumpFrames(-5) },
  { id: 'playback.nextFrame5', keys: 'Shift+ArrowRight', label: '5 Frames vor', run: jumpFrames(5) },
  { id: 'playback.start', keys: 'Home', label: 'Zum Anfang', run: (context) => goTo(context, 0) },
  {
    id: 'playback.end',
    keys: 'End',
    label: 'Zum Ende',
    run: (context) => goTo(context, projectDuration(context)),
  },
  {
    id: 'playback.prevEdit',
    keys: 'ArrowUp',
    label: 'Zum vorherigen Schnittpunkt',
    plan: (state, args) => seekAction(previousEditPoint(state, commandTime(state, args))),
  },
  {
    id: 'playback.nextEdit',
    keys: 'ArrowDown',
    label: 'Zum nächsten Schnittpunkt',
    plan: (state, args) => seekAction(nextEditPoint(state, commandTime(state, args))),
  },
  {
    id: 'playback.setInPoint',
    keys: 'I',
    label: 'In-Punkt setzen',
    plan: (state, args) => ({ type: 'SET_TIMELINE_IN', payload: { time: frameTime(state, args) } }),
  },
  {
    id: 'playback.setOutPoint',
    keys: 'O',
    label: 'Out-Punkt setzen',
    plan: (state, args) => ({ type: 'SET_TIMELINE_OUT', payload: { time: frameTime(state, args) } }),
  },
  {
    id: 'playback.goToIn',
    keys: 'Shift+I',
    label: 'Zum In-Punkt',
    enabled: (state) => state.timelineInPoint !== null,
    plan: (state) => seekAction(state.timelineInPoint),
    run: showMark('timelineInPoint'),
  },
  {
    id: 'playback.goToOut',
    keys: 'Shift+O',
    label: 'Zum Out-Punkt',
    enabled: (state) => state.timelineOutPoint !== null,
    plan: (state) => seekAction(state.timelineOutPoint),
    run: showMark('timelineOutPoint'),
  },
  {
    id: 'playback.clearInOut',
    keys: 'Ctrl+Shift+X',
    furtherKeys: ['Alt+X'],
    label: 'In/Out löschen',
    plan: () => ({ type: 'CLEAR_TIMELINE_IN_OUT' }),
  },
  {
    id: 'playback.playInToOut',
    keys: 'Ctrl+Shift+Space',
    label: 'Von In bis Out abspielen',
    run(context) {
      const state = context.getState()
      const start = state.timelineInPoint ?? state.workAreaIn ?? 0
      playRange(context, start, state.timelineOutPoint ?? state.workAreaOut)
    },
  },
  {
    id: 'playback.playAround',
    keys: 'Shift+K',
    label: 'Um die Abspielposition abspielen',
    run(context, args) {
      const time = contextTime(context, args)
      // A cut is looked at again and again.
      playRange(context, Math.max(0, time - AROUND_S), time + AROUND_S, time)
    },
  },
])

const angles = ([1, 2, 3, 4, 5, 6, 7, 8, 9] as const).map(multicamAngleCommand)

export const playbackCommands: CommandDefinition[] = [...commands, ...angles]
