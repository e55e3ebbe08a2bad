import { inLanes } from '@/common/async'
import { messageOf, sleep } from '@/common/basics'
import { type CastEntry, isLocalProvider, type VoiceCast } from '@/common/voices'
import { isCancel } from '@/making/model'
import { failureInWords, SAYS_BUSY } from '@/making/world/services'
import { type LineOptions, synthesiseLine } from './speakLine'
import type { ScriptLine, SpokenLine } from './types'

const DEFAULT_TTS_CONCURRENCY = 2
const BACKOFF_MS = [2000, 4000, 8000]
const USUAL_WAIT_MS = 8000
const CONTEXT_LINES = 3
/** Whoever fails like this fails for every further line too. */
const FINAL_FAULTS = ['quota', 'auth', 'unreachable', 'gone']

type Voice = Partial<CastEntry>

/** Lines that a service still speaks, or has spoken for a script that was stopped: whoever asks again pays nothing. */
const untaken = new Map<string, Promise<SpokenLine>>()

interface ScriptOptions extends LineOptions {
  /** All lines, where only some of them are spoken anew. */
  script?: readonly ScriptLine[]
  voices?: VoiceCast
  concurrency?: number
  retryBackoffMs?: readonly number[]
  maxRetries?: number
  deadProviders?: Iterable<string>
  deadReasons?: Readonly<Record<string, string | undefined>>
  /** `taken` are the voices in which others speak. */
  fallbackVoiceFor?: (
    line: ScriptLine,
    voice: Voice,
    dead: ReadonlySet<string>,
    taken: readonly string[],
  ) => Voice | null | undefined
  onNotice?: (notice: { provider: string; error: string; faultCode: string }) => void
  onProgress?: (finished: number, total: number) => void
  onLine?: (line: SpokenLine) => unknown
  throwIfCancelled?: () => void
}

/** What the same speaker says shortly before and after a line. */
function contextOf(lines: readonly ScriptLine[], spoken: ScriptLine) {
  const index = lines.findIndex(({ id }) => id === spoken.id)
  const speakerOf = (line: ScriptLine) => line.speaker || 'narrator'
  const nearest = (around: readonly ScriptLine[]) =>
    around.find((line) => line.kind !== 'beat' && speakerOf(line) === speakerOf(spoken))?.text ?? ''
  return {
    previousText: nearest(lines.slice(Math.max(0, index - CONTEXT_LINES), index).toReversed()),
    nextText: nearest(lines.slice(index + 1, index + 1 + CONTEXT_LINES)),
  }
}

/** Speaks a whole script; a provider that gives up is replaced, and one bad line costs only itself. */
export async function synthesiseScript(lines: readonly ScriptLine[], options: ScriptOptions) {
  const { voices = {}, retryBackoffMs = BACKOFF_MS, maxRetries = retryBackoffMs.length } = options
  const { concurrency = DEFAULT_TTS_CONCURRENCY, throwIfCancelled } = options
  const dead = new Set(options.deadProviders)
  const reasons: Record<string, string | undefined> = { ...options.deadReasons }
  const spoken = new Map<number, SpokenLine>()
  const failures: { lineId: string; error: string }[] = []
  const providerOf = (voice: Voice) => voice.provider || options.provider || 'elevenlabs'
  let finished = 0

  /** By the voice that is gone: who shared one still does, and nobody else comes to. */
  const standIns = new Map<string, Voice>()
  function standInFor(line: ScriptLine, voice: Voice): Voice {
    const gone = voice.voiceId ?? ''
    const known = standIns.get(gone)
    if (known && !dead.has(providerOf(known))) return known
    const others = [...Object.values(voices), ...standIns.values()].filter(
      (other) => other.voiceId !== gone && !dead.has(providerOf(other)),
    )
    const taken = others.flatMap(({ voiceId }) => voiceId ?? [])
    const found = options.fallbackVoiceFor?.(line, voice, dead, taken)
    if (!found) return voice
    standIns.set(gone, found)
    return found
  }

  const voiceFor = (line: ScriptLine): Voice => {
    const cast = (voices[line.speaker || 'narrator'] ?? voices.narrator) as
      | (Voice & { id?: string })
      | undefined
    const voice: Voice = {
      voiceId: cast?.voiceId || cast?.id || options.voiceId,
      ...(cast?.provider && { provider: cast.provider }),
      ...(cast?.speed && { speed: cast.speed }),
      ...(cast?.refAudio && { refAudio: cast.refAudio }),
      ...(cast?.convert && { convert: true }),
      ...(cast?.retakeRound && { retakeRound: cast.retakeRound + (options.retakeRound ?? 0) }),
    }
    return dead.has(providerOf(voice)) ? standInFor(line, voice) : voice
  }

  const giveUp = (provider: string, error: string, faultCode: string) => {
    if (dead.has(provider)) return
    dead.add(provider)
    reasons[provider] = error
    options.onNotice?.({ provider, error, faultCode })
  }

  async function speakIt(index: number): Promise<SpokenLine> {
    const line = lines[index]!
    let last: unknown
    for (let attempt = 0; attempt <= maxRetries; ) {
      throwIfCancelled?.()
      const voice = voiceFor(line)
      const provider = providerOf(voice)
      if (dead.has(provider))
        throw last ?? new Error(reasons[provider] || `${provider} ist für diesen Lauf nicht verfügbar`)
      try {
        const request = JSON.stringify([line, voice, provider, options.language])
        const order =
          untaken.get(request) ??
          synthesiseLine(line, { ...options, ...voice, ...contextOf(options.script ?? lines, line) }).catch(
            (error) => {
              untaken.delete(request)
              throw error
            },
          )
        untaken.set(request, order)
        const take = await order
        throwIfCancelled?.()
        untaken.delete(request)
        const named = {
          voiceId: voice.voiceId || options.voiceId || null,
          voiceProvider: voice.provider || options.provider || null,
        }
        return { ...take, ...named }
      } catch (error) {
        if (isCancel(error)) throw error
        last = error
        const { faultCode = '' } = error as { faultCode?: string }
        // What is over in a moment must not change everybody's voice for the rest of a film.
        const isPassing = faultCode === 'unreachable' || SAYS_BUSY.test(messageOf(error))
        const mayPass = isPassing && attempt < maxRetries && !reasons[provider]
        if (FINAL_FAULTS.includes(faultCode) && !mayPass) {
          giveUp(provider, failureInWords(error), faultCode)
          continue
        }
        // Services count by the minute: the last waits together are longer than that.
        const longer = isPassing && !isLocalProvider(provider) ? 1 + 3 * attempt : 1
        if (attempt < maxRetries) await sleep(longer * (retryBackoffMs[attempt] ?? USUAL_WAIT_MS))
        attempt++
      }
    }
    throw last
  }

  await inLanes(lines, { lanes: Math.max(1, concurrency) }, async (line, index) => {
    try {
      spoken.set(index, await speakIt(index))
    } catch (error) {
      if (isCancel(error)) throw error
      failures.push({ lineId: line.id, error: failureInWords(error) })
    }
    const take = spoken.get(index)
    // What can't be kept ends it all: further takes would cost the same and be lost too.
    if (take) await options.onLine?.(take)
    options.onProgress?.(++finished, lines.length)
  })
  const results = [...spoken].toSorted(([a], [b]) => a - b).map(([, line]) => line)
  return { results, failures, deadProviders: [...dead] }
}
