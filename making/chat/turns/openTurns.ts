import { attempt, isRecord, storedJson, storeJson } from '@/common/basics'
import { desktop } from '@/host/bridge'
import { newMessageId } from '@/making/chat/pieces'
import { keysOfPage, OPEN_TURN_KEY, upsertChatMessages } from '@/making/chat/storage'
import type { RunJob } from '@/making/runs'
import type { TurnSnapshot } from '../messages'
import { turnChangesCard } from './cards'
import { type Timeline, workOf } from './flatten'
import { keepTimeline, readTimeline, type TurnApi } from './snapshot'

const CUT_OFF =
  'Der Lauf wurde unterbrochen. Hier geht es auf den Stand vor ihm zurück, auch mit dem, was du währenddessen selbst geändert hast.'

interface OpenTurn {
  snapshot: TurnSnapshot
  prompt: string
  kind?: RunJob['kind']
}

/** All that films and professional runs put there carries their mark. */
function hasLeftClips(before: Timeline, now: Timeline): boolean {
  const clipsOf = ({ tracks }: Timeline) => tracks.flatMap(({ clips }) => clips)
  const known = new Set(clipsOf(before).map(({ id }) => id))
  return clipsOf(now).some(({ id, runId }) => runId !== undefined && !known.has(id))
}

/** Keeps the way back for the case that the application ends before the turn does; answers how to drop it. */
export function noteOpenTurn(chatId: string, turn: OpenTurn): () => void {
  storeJson(OPEN_TURN_KEY + chatId, turn)
  return () => void attempt(() => localStorage.removeItem(OPEN_TURN_KEY + chatId))
}

async function recover(
  chatId: string,
  { snapshot, prompt, kind = 'standard' }: OpenTurn,
  api: TurnApi,
): Promise<void> {
  const { projectPath, version } = snapshot
  const [before, now] = await Promise.all([
    readTimeline(api, projectPath, version),
    readTimeline(api, projectPath),
  ])
  if (workOf(before) === workOf(now)) return
  // What differs then was done by hand.
  if (kind !== 'standard' && !hasLeftClips(before, now)) return
  const after = (await keepTimeline(api, projectPath, now)).version
  upsertChatMessages(chatId, [
    turnChangesCard({ id: newMessageId(), lines: [CUT_OFF], snapshot, after, prompt }),
  ])
}

const isOpenTurn = (value: unknown): value is OpenTurn =>
  isRecord(value) && isRecord(value.snapshot) && typeof value.snapshot.projectPath === 'string'

/** What a chat is working on right now. */
export function openTurnOf(chatId: string): OpenTurn | null {
  const turn = storedJson(OPEN_TURN_KEY + chatId)
  return isOpenTurn(turn) ? turn : null
}

/** At the start, before anybody edits: a turn that an earlier page could not end gets its card now. */
export async function recoverOpenTurns(api: TurnApi = desktop()): Promise<void> {
  for (const key of keysOfPage().filter((name) => name.startsWith(OPEN_TURN_KEY))) {
    const chatId = key.slice(OPEN_TURN_KEY.length)
    const turn = openTurnOf(chatId)
    localStorage.removeItem(key)
    if (turn)
      await recover(chatId, turn, api).catch((error) =>
        console.warn('[turnUndo] An interrupted turn has no way back:', error),
      )
  }
}
