/*
 * Picks the next studio voice for a film by a stored counter for each language and gender. A
 * series also stores its pick, which is looked up before the counter is used.
 */
import { attempt, isRecord, jsonOrNull } from '@/common/basics'
import { baseLanguage, normalizeGender, voiceStudioVoicesFor } from './catalogue'
import type { StudioVoice } from './tables'

const KEY = 'videoeditor_voicestudio_rotation'

type Store = Pick<Storage, 'getItem' | 'setItem'>

function readState(storage?: Store | null) {
  const fields = (value: unknown) => (isRecord(value) ? { ...value } : {})
  const state = fields(jsonOrNull(storage?.getItem(KEY)))
  return { counters: fields(state.counters), series: fields(state.series) }
}

interface PickOptions {
  language?: string
  gender?: string
  seriesKey?: string | null
  storage?: Store | null
}

/** Another voice for each film, but the same one for a whole series. */
export function pickRotatingVoice(options: PickOptions = {}): StudioVoice | null {
  // The default replaces undefined alone; with null nothing is written, so no pick is remembered.
  const { language = 'en', gender = '', seriesKey, storage = globalThis.localStorage } = options
  const candidates = voiceStudioVoicesFor(language, gender)
  if (candidates.length === 0) return null
  const state = readState(storage)
  const counter = `${baseLanguage(language)}:${normalizeGender(gender) || 'any'}`
  // For series "s" this is "s|de:f", so a series holds one voice for each language and gender.
  const slot = seriesKey && `${seriesKey}|${counter}`
  // A stored voice that is no longer a candidate is passed over and replaced by a new pick.
  const kept = slot && candidates.find(({ id }) => id === state.series[slot])
  if (kept) return kept
  const count = typeof state.counters[counter] === 'number' ? state.counters[counter] : 0
  const pick = candidates[count % candidates.length]!
  state.counters[counter] = count + 1
  if (slot) state.series[slot] = pick.id
  // A full storage costs only the memory of this pick.
  attempt(() => storage?.setItem(KEY, JSON.stringify(state)))
  return pick
}
