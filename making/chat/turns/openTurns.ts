import { attempt, isRecord, jsonOrNull, storedJson, storeJson } from '@/common/basics'
import { createEditorHistory, type EditorAction, editorInitialState } from '@/common/editing'
import { MAIN_COMPOSITION_ID } from '@/common/project'
import { desktop } from '@/host/bridge'
import { describeChanges } from '@/making/agent'
import { newMessageId } from '@/making/chat/pieces'
import { keysOfPage, OPEN_TURN_KEY, upsertChatMessages } from '@/making/chat/storage'
import type { RunJob } from '@/making/runs'
import type { TurnSnapshot } from '../messages'
import { turnChangesCard } from './cards'
import { isSame } from './flatten'
import { reverseTurn } from './reverse'
import { keepTimeline, readTimeline, type TurnApi } from './snapshot'
import { editorStateOf, savedForm } from './state'

const CUT_OFF = 'Der Lauf wurde unterbrochen.'

interface OpenTurn {
  snapshot: TurnSnapshot
  prompt: string
  kind: RunJob['kind']
  /** The composition that it was asked for in. */
  compositionId?: string
  /** Of its file; several turns are open while one waits for its user. */
  place: number
}

/** What a turn has done so far. It lies in the project, since it may be long, and takes the place of an ended one's. */
interface Done {
  runId: string
  changes: readonly EditorAction[]
}
const fileOf = ({ snapshot, place }: OpenTurn) =>
  `${snapshot.projectPath}/timeline/history/open_${place}.json`

const taken = new Set<number>()

/** Keeps the way back for the case that the application ends before the turn does. */
export function noteOpenTurn(
  { chatId, id: runId }: Pick<RunJob, 'chatId' | 'id'>,
  begun: Omit<OpenTurn, 'place'>,
  api: TurnApi,
) {
  let place = 0
  while (taken.has(place)) place++
  taken.add(place)
  const turn: OpenTurn = { ...begun, place }
  // While a film waits for its user, others are asked for in the same chat.
  const key = `${OPEN_TURN_KEY}${chatId}/${runId}`
  const changes = new Set<EditorAction>()
  let isKeeping = false
  storeJson(key, turn)
  async function keep() {
    isKeeping = true
    for (let kept = 0; kept < changes.size; ) {
      kept = changes.size
      const done: Done = { runId, changes: [...changes] }
      const written = await api.fs
        .writeFile(fileOf(turn), JSON.stringify(done))
        .catch((error) => ({ success: false as const, error }))
      if (!written.success) console.warn('[turnUndo] What a turn did was not kept:', written.error)
    }
    isKeeping = false
  }
  return {
    /** A film that the turn has made tells its own changes, and the turn tells them again. */
    noteChanges(more: readonly EditorAction[]) {
      const known = changes.size
      for (const change of more) changes.add(change)
      if (changes.size > known && !isKeeping) void keep()
    },
    close() {
      taken.delete(place)
      attempt(() => localStorage.removeItem(key))
    },
  }
}

async function changesOf(runId: string, turn: OpenTurn, api: TurnApi): Promise<Done['changes']> {
  const file = await api.fs.readFile(fileOf(turn))
  const done = file.success && (jsonOrNull(new TextDecoder().decode(file.data)) as Done | null)
  return done && done.runId === runId ? done.changes : []
}

/** Answers whether the turn waits: what it did may come back with the work that was not saved. */
async function recover(chatId: string, runId: string, turn: OpenTurn, api: TurnApi): Promise<boolean> {
  const changes = await changesOf(runId, turn, api)
  if (changes.length === 0) return false
  const { snapshot, prompt, kind, compositionId = MAIN_COMPOSITION_ID } = turn
  const { projectPath, version } = snapshot
  const [before, current] = await Promise.all([
    readTimeline(api, projectPath, version),
    readTimeline(api, projectPath),
  ])
  // What is different beside that was done by hand.
  const start = editorStateOf(before, { ...editorInitialState, activeCompositionId: compositionId })
  const history = createEditorHistory(start)
  history.apply(changes, { by: kind === 'standard' ? 'assistant' : 'run' })
  const state = history.getState()
  history.dispose()
  const after = savedForm(state)
  if (isSame(reverseTurn({ before, after, current }).timeline, current)) {
    const unsaved = await api.timelineAPI.readJournal(projectPath)
    return unsaved.success && unsaved.journal !== null
  }
  const lines = [CUT_OFF, ...describeChanges(changes, start)]
  upsertChatMessages(chatId, [
    turnChangesCard({
      id: newMessageId(),
      lines,
      snapshot,
      after: (await keepTimeline(api, projectPath, after)).version,
      prompt,
    }),
  ])
  return false
}

const isOpenTurn = (value: unknown): value is OpenTurn =>
  isRecord(value) && isRecord(value.snapshot) && typeof value.snapshot.projectPath === 'string'

const keysOfTurns = () => keysOfPage().filter((name) => name.startsWith(OPEN_TURN_KEY))
const namesIn = (key: string) => key.slice(OPEN_TURN_KEY.length).split('/') as [chatId: string, runId: string]

/** What a chat is working on right now. */
export const openTurnsOf = (chatId: string): OpenTurn[] =>
  keysOfTurns()
    .filter((key) => namesIn(key)[0] === chatId)
    .map((key) => storedJson(key))
    .filter(isOpenTurn)

const waiting = new Set<string>()

/** At the start, before anybody edits: a turn that an earlier page could not end gets its card now. */
export async function recoverOpenTurns(api: TurnApi = desktop(), keys: readonly string[] = keysOfTurns()) {
  for (const key of keys) {
    const turn = storedJson(key)
    localStorage.removeItem(key)
    waiting.delete(key)
    if (!isOpenTurn(turn)) continue
    const waits = await recover(...namesIn(key), turn, api).catch((error) =>
      console.warn('[turnUndo] An interrupted turn has no way back:', error),
    )
    taken.delete(turn.place)
    if (!waits) continue
    storeJson(key, turn)
    waiting.add(key)
    taken.add(turn.place)
  }
}

/** Once somebody has brought back or thrown away what was not saved. */
export const recoverWaitingTurns = (api?: TurnApi) => recoverOpenTurns(api, [...waiting])
