/*
 * Speaks the lines of a script that have no take yet. In each round a voice is chosen, with a
 * question first if it costs something, room is made on the graphics card, and the lines left go
 * to synthesis. Providers that give up join the dead, and the next round chooses among the rest.
 * Takes, agreements and refusals outlast a call, so a later one neither repeats a line nor asks
 * again about a service that the user has decided on.
 */
import { untilAborted } from '@/common/async'
import { inWords } from '@/common/reasons'
import { isLocalProvider, providerLabel, type VoiceCast } from '@/common/voices'
import { cancelError } from '@/making/model'
import { type SpokenLine, synthesiseScript, type TtsService } from '@/making/voices'
import { silence, speakingProviders } from './providers'
import type { NarrationLine, NarrationScript } from './script'
import type { NarrationDeps, NarrationQuestions } from './types'
import { fallbackChain, type NarratorVoice, type SpeakingVoice } from './voices'

const STUDIO = 'voicestudio'
/**
 * Left out when the free alternative is named, and barred as a replacement in mid-text until the
 * user agrees.
 */
const PAID = ['elevenlabs', 'openai']

interface Speaking {
  tts: TtsService
  script: NarrationScript
  wished: NarratorVoice | null
  deps: NarrationDeps
  questions: NarrationQuestions
  onStatus(text: string): void
  /** For the card of the narration. */
  note(text: string): void
  signal?: AbortSignal
}

const charactersOf = (lines: readonly NarrationLine[]) =>
  lines.reduce((sum, { text }) => sum + text.length, 0)

/** Speaks a script's lines. Whoever gives up is replaced; who costs something is asked for first. */
export function createNarrator({ tts, script, wished, deps, questions, onStatus, note, signal }: Speaking) {
  const { language, voice, lines } = script
  // The wished voice's gender goes before the script's, so that a replacement sounds alike.
  const gender = wished?.gender ?? voice.gender
  const speed = voice.speed === 1 ? {} : { speed: voice.speed }
  // Shared with the caller, who deletes a take to have its line spoken again.
  const spoken = new Map<string, SpokenLine>()
  const agreed = new Set<string>()
  const refused = new Set<string>()

  /** Answers why lines are still missing. */
  async function speakMissing(): Promise<string> {
    const isMissing = ({ id }: NarrationLine) => !spoken.has(id)
    let left = lines.filter(isMissing)
    const states = await speakingProviders(
      tts,
      { chars: charactersOf(left), language },
      { refused, onStatus, signal },
    )
    const hasEleven = states.elevenlabs?.ok && deps.elevenVoices
    // A list of voices that can't be fetched counts as empty and doesn't stop the narration.
    const elevenVoices = hasEleven ? await deps.elevenVoices!().catch(() => []) : []
    const next = fallbackChain({ states, language, gender, elevenVoices })
    const silent = Object.keys(states).filter((provider) => !states[provider]!.ok)
    // The studio is added by name because it may be missing from the states, and then the silent
    // ones don't include it.
    const dead = new Set([...silent, ...refused, ...(states[STUDIO]?.ok ? [] : [STUDIO])])
    const refusedBefore = refused.size

    async function choose(): Promise<SpeakingVoice | null> {
      // A wished voice belongs to the studio and is kept for as long as that is alive.
      if (wished && !dead.has(STUDIO)) return wished
      for (;;) {
        const choice = next(dead)
        // Local and agreed providers pass without a question. A refusal marks the provider dead
        // and the loop offers the next, until nobody is left.
        if (!choice || isLocalProvider(choice.provider) || agreed.has(choice.provider)) return choice
        const free = next(new Set([...dead, ...PAID]))
        const wish = {
          provider: providerLabel(choice.provider),
          characters: charactersOf(left),
          free: free && providerLabel(free.provider),
        }
        const isAgreed = await questions.mayPay(wish)
        signal?.throwIfAborted()
        if (isAgreed) agreed.add(choice.provider)
        else for (const set of [dead, refused]) set.add(choice.provider)
      }
    }

    let reason = ''
    // Goes on only after a provider has newly died, so the rounds run out with the providers.
    for (let round = 0; left.length > 0; round++) {
      const choice = await choose()
      // Whoever wants nothing that costs gets a free voice set up.
      if (!choice && refused.size > refusedBefore) return speakMissing()
      // Told in the first round before any take exists, so a repeat for missing lines doesn't say
      // it twice.
      if (round === 0 && spoken.size === 0 && wished && dead.has(STUDIO))
        note(
          `${providerLabel(STUDIO)} ist nicht erreichbar — ${choice ? `es spricht ${providerLabel(choice.provider)}` : 'kein anderer Anbieter ist bereit'}.`,
        )
      // The last round's error says more than the states, which serve where nothing was tried.
      if (!choice) return reason || silence(states)
      onStatus('Grafikkarte wird für die Stimme freigegeben…')
      // Speaking is tried even when no room could be made.
      await deps.makeRoom().catch(() => {})
      signal?.throwIfAborted()
      // With four of ten lines left this is 6, so the first one done shows as 7/10.
      const before = lines.length - left.length
      const { provider, voiceId } = choice
      const work = synthesiseScript(left, {
        script: lines,
        tts,
        provider,
        voiceId,
        voices: { narrator: { provider, voiceId, ...speed } } as VoiceCast,
        language,
        wantTimestamps: false,
        // The joined voice has exact times.
        measure: async () => 0,
        deadProviders: dead,
        throwIfCancelled() {
          if (signal?.aborted) throw cancelError()
        },
        // Synthesis changes voices here without asking, so paid ones without consent are barred;
        // the question follows when the next round chooses.
        fallbackVoiceFor(_line, _voice, gone) {
          const other = next(new Set([...gone, ...PAID.filter((one) => !agreed.has(one))]))
          return other && { ...other, ...speed }
        },
        onNotice: ({ provider: name, error }) =>
          note(`${providerLabel(name)} kann nicht sprechen, der nächste Anbieter spricht: ${inWords(error)}`),
        onProgress: (done) => onStatus(`Sprecher: Zeile ${before + done}/${lines.length} gesprochen`),
        ...(deps.retryBackoffMs && { retryBackoffMs: deps.retryBackoffMs }),
      })
      // The wait ends on a stop even if a voice doesn't answer, and the voice is unloaded either
      // way.
      const { results, failures, deadProviders } = await untilAborted(work, signal).finally(() =>
        tts.unload().catch(() => {}),
      )
      for (const line of results) spoken.set(line.lineId, line)
      left = left.filter(isMissing)
      reason = failures[0]?.error ?? ''
      // Where nobody new gave up, another round would send the same lines to the same voice, so
      // the holes stay.
      const gaveUp = deadProviders.filter((one) => !dead.has(one))
      if (gaveUp.length === 0) break
      for (const one of gaveUp) dead.add(one)
    }
    return reason
  }

  return { spoken, speakMissing, gender }
}
