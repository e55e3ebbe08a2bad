import { expect, test } from 'vitest'
import type { AssetRecord } from '@/common/project'
import { projectChatId, saveChatMessages } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { turnChangesCard } from './cards'
import { assetsForgottenByAll } from './named'
import { noteOpenTurn } from './openTurns'
import type { TurnApi } from './snapshot'

const projectId = '12345678-2222-3333-4444-555555555555'
const projectPath = '/projects/film'
const chatId = projectChatId(projectId)!

interface Case {
  undone?: boolean
  runs?: boolean
  isThere?: boolean
  reads?: boolean
  isUnsaved?: boolean
}

test.each<[string, Case, string[]]>([
  ['that can be undone keeps the film that it has cut away', {}, ['other']],
  ['that still runs does, too', { runs: true }, ['other']],
  ['that was undone keeps nothing', { undone: true }, ['film', 'other']],
  ['whose state is gone keeps nothing', { isThere: false, reads: false }, ['film', 'other']],
  ['whose state can not be read now keeps all', { reads: false }, []],
  [
    'that was undone keeps all while work of a crashed window may come back',
    { undone: true, isUnsaved: true },
    [],
  ],
])(
  'a request %s',
  async (_, { undone = false, runs, isThere = true, reads = true, isUnsaved }, forgotten) => {
    stubPageStorage()
    const snapshot = { projectPath, version: 'turn_1' }
    const api = {
      timelineAPI: {
        load: async (_: string, version?: string) =>
          reads && version === 'turn_1'
            ? { success: true, timeline: { tracks: [{ clips: [{ id: 'a', mediaId: 'film' }] }] } }
            : { success: false, error: 'Nicht lesbar.' },
        readJournal: async () => ({ success: true, journal: isUnsaved ? { entries: [{}] } : null }),
      },
      fs: { exists: async () => ({ exists: isThere }) },
    } as unknown as TurnApi
    if (runs) noteOpenTurn({ chatId, id: 'run' }, { snapshot, prompt: 'Kürzen', kind: 'standard' }, api)
    else saveChatMessages(chatId, [{ ...turnChangesCard({ id: 'm1', lines: ['x'], snapshot }), undone }])
    const removed = { removed: true } as AssetRecord
    const project = { projectId, projectPath, timeline: {} }
    expect(await assetsForgottenByAll({ film: removed, other: removed }, project, api)).toEqual(forgotten)
  },
)
