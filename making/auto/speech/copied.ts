/*
 * Gives characters the voices of people in the reference film, in one of two ways. Where lines are
 * recorded on their own, the sample becomes the reference audio of a cast voice; where the clips
 * speak, its path is kept for the video engine. Both ways check first whether copying is possible,
 * then cut the samples, store them in the run and only then report. The stored samples also tell
 * later who should have sounded like the film, which is compared with the services that really
 * spoke.
 */
import { providerLabel } from '@/common/voices'
import type { StepControl } from '@/making/runs'
import { MIN_VOICE_SAMPLE_S } from '@/making/script'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'
import { releaseEngines } from '../room'
import { providerAllowed } from '../setup/form'
import { linesToSpeak, speakerOf } from './lines'
import { copyVoicesOf, tellMusic } from './sample'

/** The service that speaks like a recording. */
const COPIST = 'chatterbox'

/**
 * For German messages: 2.5 becomes "2,5".
 */
const withComma = (seconds: number) => String(seconds).replace('.', ',')

/** Why nobody can speak as in the reference film; empty when they can. */
function obstacle(
  { brief, voiceProviders }: AutoVideoManifest,
  { extractAudioAt }: Pick<AutoDeps, 'extractAudioAt'>,
): string {
  if (!brief.reference?.sourcePath) return 'die Vorlage hat keinen Dateipfad mehr (bitte neu anhängen)'
  if (!extractAudioAt) return 'diese App-Version kann keinen Ton aus Videos schneiden'
  const state = voiceProviders?.[COPIST]
  // The service must be ready and also be allowed by the brief's choice of voice source.
  if (state?.ok && providerAllowed(COPIST, brief.voiceSource)) return ''
  return `Chatterbox ist nicht bereit${state?.reason ? ` (${state.reason})` : ''}`
}

/** Who plays somebody of the reference film is recorded in their voice. */
export async function copyVoices(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  const run = ctl.state()
  const { storyboard, referenceStyle, voiceSamples = {} } = run
  const story = referenceStyle?.story
  const speakers = new Set(linesToSpeak(run).map(speakerOf))
  // Only those who have lines. `in` also finds a null, so somebody who was tried without success
  // isn't tried again.
  const characters = storyboard!.entities.filter(
    ({ id, kind }) => kind === 'character' && speakers.has(id) && !(id in voiceSamples),
  )
  if (!story || characters.length === 0) return
  const warn = (message: string) => deps.tell({ phase: 'warning', message })
  const without = (why: string) =>
    warn(`Stimmen aus der Vorlage: ${why} — die Figuren sprechen mit Katalogstimmen.`)
  if (story.people.length === 0) return without('in der Vorlage wurden keine Personen erkannt')
  const why = obstacle(run, deps)
  // If nobody in the reference film has a voice clip, there was no voice to lose, so the obstacle
  // goes unmentioned.
  if (why) return story.people.some(({ voiceClip }) => voiceClip) ? without(why) : undefined

  const { copies, missing } = await copyVoicesOf(characters, deps, ctl)
  // Null for everybody who was tried. It is spread before `samples` below, so a real sample
  // replaces it; the other way round every copy would be lost.
  const tried = Object.fromEntries(characters.map(({ id }) => [id, null]))
  const samples = Object.fromEntries(copies.map(({ character, sample }) => [character.id, sample]))
  // Other speakers keep their voices. A copied one keeps its voice id if it has one, else takes
  // the person's label, and gets the recording as `refAudio`; that is what lets `castFilm` prefer
  // this entry to a designed voice.
  await ctl.keep(({ voices, voiceSamples }) => ({
    voiceSamples: { ...voiceSamples, ...tried, ...samples },
    voices: {
      ...voices,
      ...Object.fromEntries(
        copies.map(({ character: { id }, person, path }) => [
          id,
          {
            voiceId: voices?.[id]?.voiceId || person.label,
            provider: COPIST,
            refAudio: path,
            convert: false,
          },
        ]),
      ),
    },
  }))

  const pairs = copies.map(({ character, person }) => `${character.name} ← ${person.name}`)
  if (pairs.length > 0)
    deps.tell({ phase: 'reference', message: `Stimme aus der Vorlage kopiert: ${pairs.join(', ')}.` })
  tellMusic(copies, deps)
  // Short samples are used all the same; the user only hears of them.
  const short = copies
    .filter(({ sample }) => sample.seconds < MIN_VOICE_SAMPLE_S)
    .map(
      ({ character, sample }) =>
        `${character.name}: nur ${withComma(sample.seconds)} s Stimme in der Vorlage`,
    )
  if (short.length > 0) warn(`Kurze Stimmprobe — die Kopie klingt weniger genau: ${short.join('; ')}.`)
  if (missing.length > 0) warn(`Stimme NICHT aus der Vorlage (Katalogstimme): ${missing.join('; ')}.`)
}

/** Tells whose lines somebody else had to speak. */
export function tellOtherVoices(run: AutoVideoManifest, { tell }: Pick<AutoDeps, 'tell'>): void {
  const { storyboard, voiceSamples = {}, assets } = run
  const notes = storyboard!.entities.flatMap(({ id, name }) => {
    // Neither a null nor a missing sample counts: nobody expected a copy there.
    if (!voiceSamples[id]) return []
    // Lines without a recording drop out, so the total in the message is of recorded lines.
    const lines = linesToSpeak(run).flatMap((line) =>
      speakerOf(line) === id ? (assets.lines[line.id] ?? []) : [],
    )
    const others = lines.flatMap(({ voiceProvider }) =>
      voiceProvider && voiceProvider !== COPIST ? [providerLabel(voiceProvider)] : [],
    )
    // With 2 of 5 lines spoken by others this says "2 von 5 Zeilen", naming each service once.
    return others.length > 0
      ? [`${name}: ${others.length} von ${lines.length} Zeilen mit ${[...new Set(others)].join('/')}`]
      : []
  })
  if (notes.length > 0)
    tell({ phase: 'warning', message: `Nicht mit der kopierten Stimme gesprochen: ${notes.join('; ')}.` })
}

/** Where the clips speak for themselves, the engine hears how somebody of the reference film sounds. */
export async function sampleVoices(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  const run = ctl.state()
  const { speechInClip, engine } = factsOf(run)
  const people = run.referenceStyle?.story?.people ?? []
  // An empty `voiceRefs` counts as done too, so a run in which no copy succeeded doesn't try
  // again.
  const isDone = run.voiceRefs !== undefined || !speechInClip || !engine.speaksPrompt
  if (isDone || people.length === 0 || !run.brief.reference?.sourcePath || !deps.extractAudioAt) return
  const characters = run.storyboard!.entities.filter(({ kind, figure }) => kind === 'character' && figure)
  if (characters.length === 0) return
  // This engine can't take over a voice, so it's a warning at most, and only if there was a clip
  // to copy. `voiceRefs` stays unset, so a later run with the option on can still make the
  // samples.
  if (!deps.localVideoOptions.voiceLora) {
    if (people.some(({ voiceClip }) => voiceClip))
      deps.tell({
        phase: 'warning',
        message: `${engine.name} spricht mit eigener Stimme. Stimmen aus der Vorlage kann es hier nicht nachahmen.`,
      })
    return
  }
  await releaseEngines(deps, ctl, { chatModel: true })
  const { copies, missing } = await copyVoicesOf(characters, deps, ctl, { isPure: true })
  // Replaces both records as a whole. Unlike in `copyVoices`, those without a copy get no null
  // here, since `voiceRefs` already marks the step as done.
  await ctl.keep({
    voiceRefs: Object.fromEntries(copies.map(({ character, path }) => [character.id, path])),
    voiceSamples: Object.fromEntries(copies.map(({ character, sample }) => [character.id, sample])),
  })
  const pairs = copies.map(({ character, person, sample: { seconds, dropped } }) => {
    const without = dropped ? `, ${dropped} fremde Stücke entfernt` : ''
    return `${character.name} ← ${person.name} (${withComma(seconds)} s${without})`
  })
  // Told only after the samples are stored.
  if (pairs.length > 0)
    deps.tell({
      phase: 'reference',
      message: `Stimmen aus der Vorlage für ${engine.name}: ${pairs.join(', ')}.`,
    })
  tellMusic(copies, deps)
  if (missing.length > 0)
    deps.tell({
      phase: 'warning',
      message: `Ohne Stimme aus der Vorlage (${engine.name} spricht mit eigener Stimme): ${missing.join('; ')}.`,
    })
}
