import { marksOf } from '@/common/editing'
import type { CommandId } from '@/common/menu'
import type { EditorState, SourceMarks } from '@/common/project'
import type { CommandArgs, CommandDefinition } from '../context'
import { planMatchFrame } from '../plans'
import { AROUND_S, focusSource, getSourcePlayer, type SourcePlayer } from '../sourcePlayer'
import { sourceTimeOf } from '../targeting'
import { type CommandRow, command, inCategory } from './inCategory'

const isOpen = (state: EditorState) => state.sourceMediaId

/** Its keys count while the source monitor has the focus. */
const onSource = (id: CommandId, keys: string, label: string, does: Partial<CommandRow>) =>
  command(id, keys, `Quelle: ${label}`, { scope: 'source', enabled: isOpen, ...does })

const transport = (
  id: CommandId,
  keys: string,
  label: string,
  act: (player: SourcePlayer, args: CommandArgs, marks: SourceMarks) => void,
) =>
  onSource(id, keys, label, {
    run({ getState }, args) {
      const [state, player] = [getState(), getSourcePlayer()]
      const medium = state.media.find(({ id }) => id === state.sourceMediaId)
      if (player && medium) act(player, args, marksOf(state, medium))
    },
  })

const mark = (type: 'SET_SOURCE_IN' | 'SET_SOURCE_OUT') => (state: EditorState, args: CommandArgs) => ({
  type,
  payload: { mediaId: state.sourceMediaId, time: sourceTimeOf(state, args) },
})

const ON_SOURCE = inCategory('Quelle', [
  transport('source.play', 'Space', 'Wiedergabe / Pause', (player) => player.toggle()),
  transport('source.backward', 'J', 'Rückwärts', (player, { kHeld }) =>
    kHeld ? player.step(-1) : player.shuttle(-1),
  ),
  transport('source.stop', 'K', 'Stopp', (player) => player.stop()),
  transport('source.forward', 'L', 'Vorwärts', (player, { kHeld }) =>
    kHeld ? player.step(1) : player.shuttle(1),
  ),
  transport('source.prevFrame', 'ArrowLeft', 'Vorheriges Frame', (player) => player.step(-1)),
  transport('source.nextFrame', 'ArrowRight', 'Nächstes Frame', (player) => player.step(1)),
  transport('source.start', 'Home', 'Zum Anfang', (player) => player.seek(0)),
  transport('source.end', 'End', 'Zum Ende', (player) => player.seek(Number.MAX_VALUE)),
  onSource('source.setIn', 'I', 'In-Punkt setzen', { plan: mark('SET_SOURCE_IN') }),
  onSource('source.setOut', 'O', 'Out-Punkt setzen', { plan: mark('SET_SOURCE_OUT') }),
  transport('source.goToIn', 'Shift+I', 'Zum In-Punkt', (player, _, marks) => player.seek(marks.in ?? 0)),
  transport('source.goToOut', 'Shift+O', 'Zum Out-Punkt', (player, _, marks) =>
    player.seek(marks.out ?? Number.MAX_VALUE),
  ),
  transport('source.playInToOut', 'Ctrl+Shift+Space', 'Von In bis Out abspielen', (player, _, marks) =>
    player.playRange(marks.in ?? 0, marks.out ?? Number.MAX_VALUE),
  ),
  transport('source.playAround', 'Shift+K', 'Um die Abspielposition abspielen', (player) => {
    const time = player.getTime()
    player.playRange(time - AROUND_S, time + AROUND_S, time)
  }),
  onSource('source.clearInOut', 'Ctrl+Shift+X', 'In/Out löschen', {
    plan: ({ sourceMediaId: mediaId }) => [
      { type: 'SET_SOURCE_IN', payload: { mediaId, time: null } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId, time: null } },
    ],
  }),
  command('source.close', 'Ctrl+W', 'Quelle schließen', {
    scope: 'source',
    enabled: isOpen,
    plan: () => ({ type: 'SET_SOURCE_MEDIA', payload: { mediaId: null } }),
  }),
])

const IN_TIMELINE = inCategory('Timeline', [
  command('timeline.matchFrame', 'F', 'Frame abgleichen (in Quelle öffnen)', {
    enabled: (state) => state.media.length,
    plan: planMatchFrame,
    takes: (state, args) =>
      planMatchFrame(state, args)
        ? null
        : 'Setze die Abspielposition auf einen Clip, der aus einer Mediendatei kommt.',
    run({ getState }, args) {
      const playhead = planMatchFrame(getState(), args)?.payload.playhead
      if (playhead === undefined) return
      getSourcePlayer()?.seek(playhead)
      focusSource()
    },
  }),
])

export const sourceCommands: CommandDefinition[] = [...ON_SOURCE, ...IN_TIMELINE]
