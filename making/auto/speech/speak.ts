/*
 * Has lines spoken, stores each recording and changes voices when a service fails.
 * `createSpeakers` works out once which services are dead and which paid ones were agreed to, and
 * the functions it returns share these sets. `speak` adds to the dead ones as it goes, and
 * `recast` and `offerPaid` then choose around them. `keepLine` writes each finished line to the
 * run's state at once, so a run that breaks off keeps what was spoken. The agreed set doesn't
 * grow: voices accepted after `offerPaid` count as agreed to in speakers created afterwards.
 */
import { type CastEntry, fallbackVoice, providerLabel, providerOfVoice, recastVoice } from '@/common/voices'
import type { StepControl } from '@/making/runs'
import type { NarrationLine } from '@/making/script'
import { type SpokenLine, synthesiseScript } from '@/making/voices'
import type { AutoDeps } from '../deps'
import { orDiskFull } from '../diskFull'
import { withAsset } from '../facts'
import type { AutoVideoManifest, LineAsset } from '../records'
import { castFilm, tellerOf, voicesAtHand } from './cast'
import { isPaid, linesToSpeak, missingLines, providerFor, speakerOf } from './lines'

/**
 * The loudness that recordings are brought to, so that voices of different services sit at one
 * level.
 */
const LINE_LUFS = -18

/** Speaks lines in the voices of the film. Who fails is replaced, by nobody who costs what wasn't agreed to. */
export function createSpeakers(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>) {
  const { tts, tell, persist, normalizeAudio } = deps
  // Starts with the services that were found unable to speak; failures during speaking are added
  // later.
  const dead = new Set(
    Object.entries(ctl.state().voiceProviders ?? {}).flatMap(([provider, { ok }]) => (ok ? [] : [provider])),
  )
  // Taken from the whole script, not just from missing lines, so a service whose lines are all
  // recorded still counts as agreed to.
  const agreed = new Set(linesToSpeak(ctl.state()).map((line) => providerFor(ctl.state(), speakerOf(line))))
  const reported = new Set<string>()
  // By provider, unlike the reasons that `speak` returns, which go by line.
  const reasons: Record<string, string> = {}

  const entityOf = (speaker: string) => ctl.state().storyboard!.entities.find(({ id }) => id === speaker)
  // Worked out anew on each call, because `dead` grows while lines are spoken. Free voices pass,
  // paid ones if their service was agreed to.
  const catalogue = () =>
    voicesAtHand(ctl.state(), deps, dead).filter((voice) => {
      const provider = providerOfVoice(voice)
      return !isPaid(provider) || agreed.has(provider)
    })
  // Merges into the voices as they are at the time of writing, so replacing one speaker doesn't
  // undo the replacement of another.
  const keepVoice = (speaker: string, voice: CastEntry) =>
    void ctl.keep(({ voices }) => ({ voices: { ...voices, [speaker]: voice } }))

  // Keyed by what the warning is about, not by its text: a speaker with twenty lines that couldn't
  // be converted is reported once.
  function tellOnce(what: string, message: string) {
    if (!reported.has(what)) tell({ phase: 'warning', message })
    reported.add(what)
  }

  async function keepLine({ blob, ...spoken }: SpokenLine): Promise<void> {
    const { lineId, text = '', words, durationS, converted, convertError } = spoken
    const speaker = speakerOf(spoken)
    if (convertError) {
      const name = entityOf(speaker)?.name ?? speaker
      tellOnce(speaker, `Stimme von ${name} nicht an die Vorlage angeglichen: ${convertError}`)
    }
    // An unnamed model passes as v3. `eleven_v3` and names that begin with it stay silent, any
    // other model is told once for the whole film.
    if (spoken.voiceProvider === 'elevenlabs' && !/^eleven_v3/.test(spoken.voiceModel ?? 'eleven_v3'))
      tellOnce(
        'v3',
        `ElevenLabs v3 war für diese Stimme nicht verfügbar (${spoken.voiceModel}) — die Zeilen klingen flacher.`,
      )
    // `persist` takes an address, so the blob gets one for a moment; it is revoked on failure as
    // well, or the sound would stay in memory.
    const address = URL.createObjectURL(blob)
    const { duration, ...file } = await persist(address, 'audio')
      .catch((error) => Promise.reject(orDiskFull(error)))
      .finally(() => URL.revokeObjectURL(address))
    // A recording that couldn't be levelled is still kept.
    await normalizeAudio?.(file.path, { targetLufs: LINE_LUFS }).catch(() => null)
    // `text` and `speaker` are what `missingLines` compares later: if either changes in the
    // script, the line counts as missing again.
    const asset: LineAsset = {
      ...file,
      durationS: durationS || duration || null,
      text,
      speaker,
      voiceId: spoken.voiceId ?? null,
      voiceProvider: spoken.voiceProvider ?? null,
      voiceModel: spoken.voiceModel,
      words,
      ...(converted !== undefined && { converted }),
      ...(convertError && { convertError: convertError.slice(0, 300) }),
    }
    await ctl.keep(withAsset('lines', lineId, asset))
  }

  /** Why lines were not spoken, by their ids. */
  async function speak(lines: readonly NarrationLine[], retakeRound = 0): Promise<Record<string, string>> {
    if (lines.length === 0) return {}
    const { brief, voices } = ctl.state()
    const withSpeaker = (line: NarrationLine) => ({ ...line, speaker: speakerOf(line) })
    // The whole script goes along beside the lines to be spoken, and it also gives the total for
    // the progress.
    const script = linesToSpeak(ctl.state()).map(withSpeaker)
    const total = script.length
    // With 10 lines in the script and 3 to speak, the progress starts at 7 and ends at 10.
    const before = total - lines.length
    tell({ phase: 'tts', status: 'running', done: before, total })
    const { failures, deadProviders } = await synthesiseScript(lines.map(withSpeaker), {
      script,
      tts: tts!,
      provider: tts!.provider,
      voices,
      language: brief.language,
      deadProviders: dead,
      deadReasons: reasons,
      throwIfCancelled: ctl.throwIfStopped,
      ...(retakeRound && { retakeRound }),
      // Called for a line whose voice is gone. The new voice is stored as well as returned, so
      // later lines and later calls find it in the cast.
      fallbackVoiceFor(line, lost, gone, taken) {
        const speaker = line.speaker ?? 'narrator'
        const entity = entityOf(speaker) ?? tellerOf(ctl.state(), deps)
        // Looked up with an empty dead set, because the lost voice belongs to a service that may
        // be marked as dead by now.
        const former = voicesAtHand(ctl.state(), deps, new Set()).find(({ id }) => id === lost.voiceId)
        const voice = fallbackVoice({
          // Whose story doesn't tell goes on sounding like the voice that is gone.
          entity: { ...entity, voice: entity.voice || former?.gender },
          catalogue: catalogue(),
          dead: gone,
          taken,
          speakerId: speaker,
          language: brief.language,
        })
        // Who tells their own story goes on sounding like the narrator.
        const { voices: cast = {} } = ctl.state()
        // If the narrator and a fox share the lost voice and the fox's line fails first, both are
        // given the same new one.
        const alike = Object.keys(cast).filter((id) => cast[id]?.voiceId === lost.voiceId)
        if (voice) for (const id of new Set([speaker, ...alike])) keepVoice(id, voice)
        return voice
      },
      // The service has to be marked as dead before `catalogue` is read, or the warning could name
      // it as its own replacement.
      onNotice({ provider, error }) {
        dead.add(provider)
        reasons[provider] = error
        const others = [...new Set(catalogue().map(providerOfVoice))].map(providerLabel)
        const rest =
          others.length > 0
            ? `die Stimmen kommen von ${others.join(' und ')}`
            : 'und kein anderer Anbieter ist da'
        tell({
          phase: 'warning',
          message: `${providerLabel(provider)} kann nicht sprechen (${error.replace(/\.$/, '')}) — ${rest}.`,
        })
      },
      onLine: keepLine,
      onProgress: (done) => tell({ phase: 'tts', status: 'running', done: before + done, total }),
    })
    // Kept for the next round and for `recast` and `offerPaid`, which leave these services out.
    for (const provider of deadProviders) dead.add(provider)
    return Object.fromEntries(failures.map(({ lineId, error }) => [lineId, error]))
  }

  return {
    speak,
    /** New voices for speakers whose lines failed; false when there is none for any of them. */
    async recast(
      lines: readonly NarrationLine[],
      reasons: Readonly<Record<string, string>>,
    ): Promise<boolean> {
      // One entry per speaker, holding the last of their lines, so each is recast once and the
      // warning quotes the reason for that line. These `reasons` go by line id and hide the outer
      // ones.
      const speakers = new Map(lines.map((line) => [speakerOf(line), line]))
      let hasNew = false
      for (const [speaker, line] of speakers) {
        const { voices = {}, brief } = ctl.state()
        // Speakers without a voice of their own use the narrator's, so it is that service which
        // has to be avoided.
        const current = voices[speaker] ?? voices.narrator
        const voice = recastVoice({
          speaker,
          entity: entityOf(speaker) ?? tellerOf(ctl.state(), deps),
          voices,
          catalogue: catalogue(),
          avoidProvider: current?.provider,
          language: brief.language,
        })
        // Whoever can't be recast keeps the present voice, and the others still get their turn.
        if (!voice) continue
        hasNew = true
        keepVoice(speaker, voice)
        tell({
          phase: 'warning',
          message: `Stimme für „${entityOf(speaker)?.name ?? 'Erzähler'}“ antwortet nicht: ${reasons[line.id]?.replace(/\.$/, '') ?? '?'} — neu besetzt mit ${providerLabel(voice.provider ?? '')}.`,
        })
      }
      return hasNew
    },
    /** Voices that cost something, for lines that no other voice can speak; the user is asked for them first. */
    async offerPaid(): Promise<boolean> {
      const run = ctl.state()
      // Casts from nothing: with the present voices in place, speakers would hold on to services
      // that are dead.
      const voices = castFilm({ ...run, voices: {} }, deps, dead)
      const isNew = (line: NarrationLine) => {
        const provider = providerFor({ voices }, speakerOf(line))
        return provider !== undefined && isPaid(provider) && !agreed.has(provider)
      }
      // The trial cast is dropped unless it brings a paid service not yet agreed to for a line
      // that is still missing.
      if (!missingLines(run).some(isNew)) return false
      await ctl.keep({ voices })
      return true
    },
  }
}
