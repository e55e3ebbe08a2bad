import { isLocalProvider, providerLabel } from '@/common/voices'
import type { Cost } from '@/making/runs'
import { allShots, type Entity, type NarrationLine, spokenLines } from '@/making/script'
import { factsOf } from '../facts'
import type { AutoVideoManifest, ShotAsset } from '../records'

/** What services take for a letter, in dollars. */
const USD_PER_LETTER: Readonly<Record<string, number>> = { elevenlabs: 0.0003, openai: 0.000_02 }
/** Describing a voice to one of them has it speak a sample. */
export const LETTERS_PER_DESIGN = 1000
/** Of what was agreed to for the voices, so much more may be spent on lines that have to be spoken again. */
export const RETAKE_SHARE = 0.25

export const speechUsd = (provider: string, letters: number): number =>
  letters * (USD_PER_LETTER[provider] ?? 0)

export const isPaid = (provider?: string | null): boolean => !isLocalProvider(provider)

export const speakerOf = ({ speaker }: { speaker?: string | null }): string => speaker || 'narrator'

/** Whether a line is heard in its own clips: those of this engine, or of one that the run began with. */
export function isSaidInClips(run: AutoVideoManifest, line: Pick<NarrationLine, 'id' | 'speaker'>): boolean {
  if (speakerOf(line) === 'narrator') return false
  if (factsOf(run).speechInClip) return true
  const clips = allShots(run.storyboard!)
    .filter(({ lineId }) => lineId === line.id)
    .map(({ id }) => run.assets.shots[id])
  const speaks = (clip: ShotAsset | undefined) =>
    clip?.kind === 'video' && clip.engineId && factsOf({ ...run, engineId: clip.engineId }).speechInClip
  return clips.length > 0 && clips.every(speaks)
}

export const linesToSpeak = (run: AutoVideoManifest): NarrationLine[] =>
  run.storyboard
    ? spokenLines(run.storyboard).filter((line) => line.text.trim() && !isSaidInClips(run, line))
    : []

/** Those without a recording of their words in their voice. */
export const missingLines = (run: AutoVideoManifest): NarrationLine[] =>
  linesToSpeak(run).filter((line) => {
    const asset = run.assets.lines[line.id]
    return !asset || asset.text !== line.text || asset.speaker !== speakerOf(line)
  })

export const lettersOf = (lines: readonly Pick<NarrationLine, 'text'>[]): number =>
  lines.reduce((sum, { text }) => sum + text.length, 0)

export const providerFor = (
  { voices = {} }: Pick<AutoVideoManifest, 'voices'>,
  speaker: string,
): string | undefined => (voices[speaker] ?? voices.narrator)?.provider

/** Characters of a series who get a voice of their own, made from how they are. */
export function undesigned(run: AutoVideoManifest): Entity[] {
  const { storyboard, brief, designedVoices = {}, voiceProviders, voices = {} } = run
  const { type, speechInClip } = factsOf(run)
  const isDesigned = type.dialogue && !speechInClip && brief.voiceSource !== 'free'
  if (!storyboard || !isDesigned || !voiceProviders?.elevenlabs?.ok) return []
  return storyboard.entities.filter(
    ({ id, kind, voice }) => kind === 'character' && voice && !designedVoices[id] && !voices[id]?.refAudio,
  )
}

export function speechCosts(run: AutoVideoManifest): Cost[] {
  if (!run.estimate) return []
  const letters = new Map<string, number>()
  // They get voices of that service before they speak.
  const waiting = new Set(undesigned(run).map(({ id }) => id))
  for (const line of missingLines(run)) {
    const speaker = speakerOf(line)
    const provider = waiting.has(speaker) ? 'elevenlabs' : providerFor(run, speaker)
    if (provider) letters.set(provider, (letters.get(provider) ?? 0) + line.text.length)
  }
  const designs = waiting.size * LETTERS_PER_DESIGN
  return [
    ...[...letters].map(([provider, count]) => ({
      what: 'Stimmen',
      provider: providerLabel(provider),
      usd: speechUsd(provider, count) * (1 + RETAKE_SHARE),
    })),
    {
      what: 'Eigene Stimmen der Figuren',
      provider: providerLabel('elevenlabs'),
      usd: speechUsd('elevenlabs', designs),
    },
  ].filter(({ usd }) => usd > 0)
}
