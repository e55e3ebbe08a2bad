import { messageOf } from '@/common/basics'
import { type CastEntry, providerLabel, providerSpeaks } from '@/common/voices'
import type { Cost, StepControl } from '@/making/runs'
import { allLines, type Entity, type NarrationLine } from '@/making/script'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'
import { withVoiceSource } from '../setup/form'
import { voicesAtHand } from '../speech/cast'
import { designedVoice } from '../speech/design'
import { isPaid, LETTERS_PER_DESIGN, speechUsd } from '../speech/lines'
import { otherVoice } from './voices'

type Sample = NonNullable<AutoVideoManifest['voicePreviews']>[string]
type Sampled = Pick<AutoVideoManifest, 'storyboard' | 'brief'>

const charactersOf = ({ storyboard }: Pick<AutoVideoManifest, 'storyboard'>): Entity[] =>
  storyboard?.entities.filter(({ kind }) => kind === 'character') ?? []

const firstLineOf = ({ storyboard }: Sampled, id: string): NarrationLine | undefined =>
  allLines(storyboard!).find((line) => line.speaker === id && line.kind !== 'beat' && line.text.trim())

function textFor(run: Sampled, { id, name }: Entity): string {
  const isGerman = run.brief.language.toLowerCase().startsWith('de')
  return firstLineOf(run, id)?.text ?? (isGerman ? `Ich bin ${name}.` : `I am ${name}.`)
}

/** Characters who say something and whom nobody has heard yet, and all who shall sound otherwise. */
const unheard = ({ voicePreviews = {}, redrawVoices = [], ...run }: AutoVideoManifest): Entity[] =>
  charactersOf(run).filter(
    ({ id }) => redrawVoices.includes(id) || (firstLineOf(run, id) && !voicePreviews[id]?.url),
  )

/** The film's own recording of somebody's first line. */
function recordingOf(run: AutoVideoManifest, { id }: Entity) {
  const line = firstLineOf(run, id)
  const asset = line && run.assets.lines[line.id]
  const isOld = run.redrawVoices?.includes(id) || run.newVoices?.includes(id)
  return asset && !isOld && asset.speaker === id && asset.text === line.text ? asset : null
}

export function sampleCosts(run: AutoVideoManifest): Cost[] {
  const usd = new Map<string, number>()
  if (factsOf(run).speechInClip) return []
  for (const character of unheard(run)) {
    const { id } = character
    const provider = run.voices?.[id]?.provider
    if (!provider || !isPaid(provider) || recordingOf(run, character)) continue
    const isDesigned = run.designedVoices?.[id] && run.redrawVoices?.includes(id)
    const letters = textFor(run, character).length + (isDesigned ? LETTERS_PER_DESIGN : 0)
    usd.set(provider, (usd.get(provider) ?? 0) + speechUsd(provider, letters))
  }
  return [...usd].map(([provider, sum]) => ({
    what: 'Hörproben der Figuren',
    provider: providerLabel(provider),
    usd: sum,
  }))
}

function labelOf({ brief, voiceRefs, voices, voiceSamples }: AutoVideoManifest, id: string): string {
  if (!brief.reference) return 'Stimme im Film'
  if (!voiceRefs?.[id] && !voices?.[id]?.refAudio)
    return 'Ersatzstimme — in der Vorlage war keine eigene Stimmprobe'
  const from = voiceSamples?.[id]?.from
  return `Stimme aus der Vorlage${from?.text ? ` (wie in „${from.text.slice(0, 80)}“ bei ${from.at} s)` : ''}`
}

/** Gives somebody another voice; where there is no other, the same one speaks once more. */
async function recast(character: Entity, deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  const run = ctl.state()
  const { id } = character
  const { voices = {}, notes, triedVoices = {}, voiceRounds = {}, newVoices = [], designedVoices } = run
  const current = voices[id]
  if (!current) return
  const [round, wish] = [voiceRounds[id] ?? 1, notes?.voices?.[id]]
  const tried = [...(triedVoices[id] ?? []), current.voiceId]
  const kept = { triedVoices: { ...triedVoices, [id]: tried }, newVoices: [...new Set([...newVoices, id])] }
  if (designedVoices?.[id] && isPaid(current.provider) && deps.designVoice) {
    const voice = await designedVoice(character, run, deps.designVoice, { note: wish?.words, round })
    const { voiceId, provider } = voice
    await ctl.keep({
      ...kept,
      designedVoices: { ...designedVoices, [id]: voice },
      voices: { ...voices, [id]: { ...current, voiceId, provider } },
    })
    return
  }
  const isCopied = Boolean(run.voiceRefs?.[id] || current.refAudio)
  const catalogue = isCopied ? [] : voicesAtHand(run, deps, new Set())
  const other = otherVoice({ character, voices, catalogue, wish, tried })
  if (!other) {
    const message = `Für ${character.name} ist keine andere Stimme da, die passt. Zu hören ist dieselbe, neu gesprochen.`
    deps.tell({ phase: 'warning', message })
  }
  await ctl.keep({ ...kept, voices: { ...voices, [id]: other ?? { ...current, retakeRound: round } } })
}

function voiceOf({ voices, voiceRefs, brief }: AutoVideoManifest, id: string): Partial<CastEntry> {
  const refAudio = voiceRefs?.[id] ?? voices?.[id]?.refAudio
  const { retakeRound } = voices?.[id] ?? {}
  if (refAudio) return { provider: 'chatterbox', refAudio, retakeRound }
  const usual = providerSpeaks('kokoro', brief.language) ? 'kokoro' : 'piper'
  return voices?.[id] ?? { provider: usual, voiceId: '' }
}

async function speakSample(
  character: Entity,
  { tts, persist }: AutoDeps,
  run: AutoVideoManifest,
): Promise<Sample> {
  const { id } = character
  const text = textFor(run, character)
  const label = labelOf(run, id)
  const recorded = recordingOf(run, character)
  if (recorded) return { url: recorded.url, path: recorded.path, text, label }
  const speech = await tts!.speak(text, { ...voiceOf(run, id), language: run.brief.language })
  const address = URL.createObjectURL(speech)
  const { url, path } = await persist(address, 'audio').finally(() => URL.revokeObjectURL(address))
  return { url: url || path, path, text, label }
}

/**
 * Has everybody heard who will be in the film, unless the clips speak by themselves; a failed sample is left out, with
 * its reason.
 */
export async function speakSamples(all: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  if (factsOf(ctl.state()).speechInClip) return
  const deps = withVoiceSource(all, ctl.state().brief.voiceSource)
  const waiting = unheard(ctl.state())
  if (!deps.tts || waiting.length === 0) return
  for (const character of waiting) {
    ctl.throwIfStopped()
    const { id } = character
    let sample: Sample
    try {
      if (ctl.state().redrawVoices?.includes(id)) await recast(character, deps, ctl)
      sample = await speakSample(character, deps, ctl.state())
    } catch (error) {
      ctl.throwIfStopped()
      sample = { url: null, error: messageOf(error) }
    }
    await ctl.keep(({ voicePreviews, redrawVoices = [] }) => ({
      voicePreviews: { ...voicePreviews, [id]: sample },
      redrawVoices: redrawVoices.filter((other) => other !== id),
    }))
  }
}
