/*
 * Turns the gateway's loose record into a script with all fields set. What is missing or of the
 * wrong type gets a default, and lines without text are dropped.
 */
import { clamp, isRecord, numberIn, recordIn } from '@/common/basics'
import { baseLanguage, normalizeGender } from '@/common/voices'

const DEFAULT_PAUSE_S = 0.35
/** Silence is made in memory. */
const LONGEST_PAUSE_S = 60

export interface NarrationLine {
  id: string
  text: string
  speaker: string
  pauseAfterS: number
}

/** A text to be spoken, as the gateway writes it. */
export interface NarrationScript {
  requestId: string | null
  conversationId: string | null
  language: string
  voice: { gender: 'f' | 'm' | ''; pauseS: number; speed: number }
  lines: NarrationLine[]
}

/**
 * A number passes as text, so an id of 7 becomes "7". Anything else becomes empty, which callers
 * replace.
 */
const textIn = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? `${value}` : '')

/**
 * A given 0 stays 0, -1 becomes 0 and 1e9 becomes 60.
 */
const pauseOr = (value: unknown, fallback: number) => clamp(numberIn(value) ?? fallback, 0, LONGEST_PAUSE_S)

/** A script with everything that it leaves open, and without lines that say nothing. */
export function normaliseScript(script: Record<string, unknown>): NarrationScript {
  const voice = recordIn(script.voice)
  const pauseS = pauseOr(voice.pause_s, DEFAULT_PAUSE_S)
  const taken = new Set<string>()
  const lines = (Array.isArray(script.lines) ? script.lines : []).flatMap((line, index): NarrationLine[] => {
    const text = isRecord(line) ? textIn(line.text).trim() : ''
    if (!text) return []
    // The index counts dropped lines too, so an id tells the place in the gateway's list.
    const given = textIn(line.id) || `L${index + 1}`
    // A second "a" in third place becomes "a (3)". Takes and times are kept by id, so an equal one
    // would overwrite the first.
    const id = taken.has(given) ? `${given} (${index + 1})` : given
    taken.add(id)
    const pauseAfterS = pauseOr(line.pause_after_s, pauseS)
    return [{ id, text, speaker: textIn(line.speaker) || 'narrator', pauseAfterS }]
  })
  return {
    requestId: textIn(script.request_id) || null,
    conversationId: textIn(script.conversation_id) || null,
    language: baseLanguage(script.language),
    voice: { gender: normalizeGender(voice.gender), pauseS, speed: numberIn(voice.speed) ?? 1 },
    lines,
  }
}
