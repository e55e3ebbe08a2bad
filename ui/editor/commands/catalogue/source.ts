import type { CommandId } from '@/common/menu'
import type { EditorState } from '@/common/project'
import type { CommandArgs, CommandDefinition } from '../context'
import { planMatchFrame } from '../plans'
import { getSourcePlayer, type SourcePlayer } from '../sourcePlayer'
import { sourceTimeOf } from '../targeting'

const isOpen = (state: EditorState) => state.sourceMediaId

const transport = (
  id: CommandId,
  keys: string,
  label: string,
  act: (player: SourcePlayer, args: CommandArgs) => void,
): CommandDefinition => ({
  id,
  keys,
  label: `Quelle: ${label}`,
  category: 'Quelle',
  scope: 'source',
  enabled: isOpen,
  run(_, args) {
    const player = getSourcePlayer()
    if (player) act(player, args)
  },
})

const mark = (type: 'SET_SOURCE_IN' | 'SET_SOURCE_OUT') => (state: EditorState, args: CommandArgs) => ({
  type,
  payload: { mediaId: state.sourceMediaId, time: sourceTimeOf(state, args) },
})

export const sourceCommands: CommandDefinition[] = [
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
  {
    id: 'source.setIn',
    keys: 'I',
    label: 'Quelle: In-Punkt setzen',
    category: 'Quelle',
    scope: 'source',
    enabled: isOpen,
    plan: mark('SET_SOURCE_IN'),
  },
  {
    id: 'source.setOut',
    keys: 'O',
    label: 'Quelle: Out-Punkt setzen',
    category: 'Quelle',
    scope: 'source',
    enabled: isOpen,
    plan: mark('SET_SOURCE_OUT'),
  },
  {
    id: 'source.clearInOut',
    keys: 'Ctrl+Shift+X',
    label: 'Quelle: In/Out löschen',
    category: 'Quelle',
    scope: 'source',
    enabled: isOpen,
    plan: ({ sourceMediaId: mediaId }) => [
      { type: 'SET_SOURCE_IN', payload: { mediaId, time: null } },
      { type: 'SET_SOURCE_OUT', payload: { mediaId, time: null } },
    ],
  },
  {
    id: 'source.close',
    keys: 'Ctrl+W',
    label: 'Quelle schließen',
    category: 'Quelle',
    enabled: isOpen,
    plan: () => ({ type: 'SET_SOURCE_MEDIA', payload: { mediaId: null } }),
  },
  {
    id: 'timeline.matchFrame',
    keys: 'F',
    label: 'Frame abgleichen (in Quelle öffnen)',
    category: 'Timeline',
    enabled: (state) => state.media.length,
    plan: planMatchFrame,
    takes: (state) =>
      planMatchFrame(state, {})
        ? null
        : 'Setze die Abspielposition auf einen Clip, der aus einer Mediendatei kommt.',
    run({ getState }, args) {
      const playhead = planMatchFrame(getState(), args)?.payload.playhead
      if (playhead !== undefined) getSourcePlayer()?.seek(playhead)
    },
  },
]
