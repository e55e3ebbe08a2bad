import { world } from '@/making/world'

export const RUN_KEY = 'videoeditor_chat_run_'
/** What a run that works has to leave behind for its undo, should the application end before it. */
export const OPEN_TURN_KEY = 'zq_open_turn_'

export const keysOfPage = (): string[] =>
  Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '')

/** Undefined for a missing value, and for one that can't be read. */
export function readJson(key: string): unknown {
  const text = localStorage.getItem(key)
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch (error) {
    console.error(`[chatStorage] Failed to load ${key}:`, error)
    return undefined
  }
}

/** What models said in past runs is only a help for the next one: it goes first, the oldest before all. */
function forgetOldestConversation(): boolean {
  const records = keysOfPage()
    .filter((key) => key.startsWith(RUN_KEY))
    .map((key) => ({ key, record: readJson(key) as { conversation?: unknown; startedAt?: number } | null }))
    .filter(({ record }) => record?.conversation)
    .sort((a, b) => (a.record!.startedAt ?? 0) - (b.record!.startedAt ?? 0))
  const oldest = records[0]
  if (!oldest) return false
  localStorage.setItem(oldest.key, JSON.stringify({ ...oldest.record, conversation: null }))
  return true
}

/** Settings and keys live in the same storage; its 5.2 million characters must not all go to chats. */
const MOST_CHARACTERS = 4_600_000
const WRITES_BETWEEN_CHECKS = 20
let writes = 0

function leaveRoomForOthers(): void {
  if (++writes % WRITES_BETWEEN_CHECKS !== 1) return
  const used = () => keysOfPage().reduce((sum, key) => sum + (localStorage.getItem(key)?.length ?? 0), 0)
  while (used() > MOST_CHARACTERS && forgetOldestConversation());
}

let hasToldFull = false

/** Makes room when the page's storage is full; tells the user once, and fails, when there is none left. */
export function writeText(key: string, text: string): void {
  for (;;) {
    try {
      localStorage.setItem(key, text)
      hasToldFull = false
      leaveRoomForOthers()
      return
    } catch (error) {
      if (forgetOldestConversation()) continue
      if (!hasToldFull)
        world.messages.error(
          'Der Speicher für Chats ist voll. Neue Nachrichten gehen beim Beenden verloren, bis du alte Chats löschst.',
        )
      hasToldFull = true
      throw error
    }
  }
}

export const writeJson = (key: string, value: unknown): void => writeText(key, JSON.stringify(value))
