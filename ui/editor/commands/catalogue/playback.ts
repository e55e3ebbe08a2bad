import type { EditorState } from '@/common/project'
import { onFrame } from '@/common/time'
import type { CommandClock, CommandContext, CommandDefinition } from '../context'
import { multicamAngleCommand, playRange, startPlayback } from '../plans'
import { AROUND_S, getSourcePlayer, isSourceScopeFocused } from '../sourcePlayer'
import {
  commandTime,
  contextTime,
  editPoints,
  frameRate,
  frameTime,
  lastBefore,
  nextAfter,
  projectDuration,
  seekAction,
} from '../targeting'
import { command, inCategory } from './inCategory'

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

const toMark = (
  name: 'In' | 'Out',
  mark: 'timelineInPoint' | 'timelineOutPoint',
): Parameters<typeof command>[3] => ({
  enabled: (state) => state[mark] !== null,
  plan: (state) => seekAction(state[mark]),
  run: ({ getState, ui }) => ui?.zoom?.bringIntoView?.(getState()[mark]!),
  takes: () => `Es ist noch kein ${name}-Punkt gesetzt.`,
})

/** Who looks at single pictures wants the film to stand, and to go on from there later. */
const byFrame = (step: 'stepBackward' | 'stepForward') =>
  onClock((clock) => {
    clock.pause()
    clock[step]()
  })

/** In the source while somebody looks through that: an insert would land elsewhere. */
const jumpFrames =
  (frames: number): CommandDefinition['run'] =>
  (context, args) => {
    const source = isSourceScopeFocused() && getSourcePlayer()
    const fps = frameRate(context.getState())
    if (source) source.step(frames)
    else context.playhead?.seek(onFrame(contextTime(context, args) + frames / fps, fps))
  }

const commands = inCategory('Wiedergabe', [
  command('playback.play', 'Space', 'Wiedergabe / Pause', {
    run: (context) => (context.playhead?.playing ? context.playhead.pause() : startPlayback(context)),
  }),
  command('playback.backward', 'J', 'Rückwärts (K halten: ein Frame zurück)', {
    enabled: notTrimming,
    run: ({ playhead }, { kHeld }) => (kHeld ? playhead?.stepBackward() : playhead?.shuttleReverse()),
  }),
  command('playback.stop', 'K', 'Stopp', { run: onClock((clock) => clock.pause()) }),
  command('playback.forward', 'L', 'Vorwärts (K halten: ein Frame vor)', {
    enabled: notTrimming,
    run: ({ playhead }, { kHeld }) => (kHeld ? playhead?.stepForward() : playhead?.shuttleForward()),
  }),
  command('playback.prevFrame', 'ArrowLeft', 'Vorheriges Frame', { run: byFrame('stepBackward') }),
  command('playback.nextFrame', 'ArrowRight', 'Nächstes Frame', { run: byFrame('stepForward') }),
  command('playback.prevFrame5', 'Shift+ArrowLeft', '5 Frames zurück', { run: jumpFrames(-5) }),
  command('playback.nextFrame5', 'Shift+ArrowRight', '5 Frames vor', { run: jumpFrames(5) }),
  command('playback.start', 'Home', 'Zum Anfang', { run: (context) => goTo(context, 0) }),
  command('playback.end', 'End', 'Zum Ende', { run: (context) => goTo(context, projectDuration(context)) }),
  command('playback.prevEdit', 'ArrowUp', 'Zum vorherigen Schnittpunkt', {
    plan: (state, args) => seekAction(lastBefore(editPoints(state), commandTime(state, args))),
  }),
  command('playback.nextEdit', 'ArrowDown', 'Zum nächsten Schnittpunkt', {
    plan: (state, args) => seekAction(nextAfter(editPoints(state), commandTime(state, args))),
  }),
  command('playback.setInPoint', 'I', 'In-Punkt setzen', {
    plan: (state, args) => ({ type: 'SET_TIMELINE_IN', payload: { time: frameTime(state, args) } }),
  }),
  command('playback.setOutPoint', 'O', 'Out-Punkt setzen', {
    plan: (state, args) => ({ type: 'SET_TIMELINE_OUT', payload: { time: frameTime(state, args) } }),
    takes: (state, args) => (frameTime(state, args) > 0 ? null : 'Am Anfang kann kein Out-Punkt liegen.'),
  }),
  command('playback.goToIn', 'Shift+I', 'Zum In-Punkt', toMark('In', 'timelineInPoint')),
  command('playback.goToOut', 'Shift+O', 'Zum Out-Punkt', toMark('Out', 'timelineOutPoint')),
  command('playback.clearInOut', 'Ctrl+Shift+X', 'In/Out löschen', {
    furtherKeys: ['Alt+X'],
    plan: () => ({ type: 'CLEAR_TIMELINE_IN_OUT' }),
  }),
  command('playback.playInToOut', 'Ctrl+Shift+Space', 'Von In bis Out abspielen', {
    run(context) {
      const { timelineInPoint, timelineOutPoint } = context.getState()
      playRange(context, timelineInPoint ?? 0, timelineOutPoint)
    },
  }),
  command('playback.playAround', 'Shift+K', 'Um die Abspielposition abspielen', {
    run(context, args) {
      const time = contextTime(context, args)
      // A cut is looked at again and again.
      playRange(context, Math.max(0, time - AROUND_S), time + AROUND_S, time)
    },
  }),
])

const angles = ([1, 2, 3, 4, 5, 6, 7, 8, 9] as const).map(multicamAngleCommand)

export const playbackCommands: CommandDefinition[] = [...commands, ...angles]
