import type { CommandId } from '@/common/menu'
import type { EditorState } from '@/common/project'
import type { CommandArgs, CommandDefinition } from '../context'
import { planMatchFrame } from '../plans'
import { focusSource, getSourcePlayer, type SourcePlayer } from '../sourcePlayer'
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
  act: (player: SourcePlayer, args: CommandArgs) => void,
) =>
  onSource(id, keys, label, {
    run(_, args) {
      const player = getSourcePlayer()
      if (player) act(player, args)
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
  onSource('source.clearInOut', 'Ctrl+Shift+X', 'In/Out löschen', {
    plan: ({ sourceMediaId: mediaId }) => [
      { type: 'SET_SOURCE_IN', payload: { mediaId, time: null } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId, time: null } },
    ],
  }),
  command('source.close', 'Ctrl+W', 'Quelle schließen', {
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
