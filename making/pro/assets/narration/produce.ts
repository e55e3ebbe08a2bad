/*
 * Makes a narration file, and a film with the same voice, from the gateway's script. The script is
 * normalised, a narrator speaks its lines, and the join answers with files and times per line.
 * Lines without a time count as missing; too many of them raise a question, whose answer stops the
 * run, accepts the holes or sends the loop round again. The narrator lives outside the loop and
 * keeps its takes, so a further pass speaks only what is missing.
 */
import type { ProFile } from '@/making/runs'
import { normaliseScript } from './script'
import { createNarrator } from './speak'
import type { NarrationDeps, NarrationQuestions } from './types'
import { pickNarrationVoice } from './voices'
import type { TimedLine } from './words'

const WAV = 'Sprecher.wav'
const MP4 = 'Sprecher.mp4'
const LEAD_IN_S = 0.15
/** With more than this share of its lines missing, a film is not worth making without a question. */
const HOLES = 0.1

interface Narrated extends TimedLine {
  id: string
  speaker: string
}

/** What the gateway hears of a spoken text. */
interface NarrationRecord {
  file: string
  duration_s: number
  voice: { provider: string | null; id: string | null; gender: 'female' | 'male' | null }
  lines: Narrated[]
}

export interface NarrationOutcome {
  /** The voice over a black picture, for whoever takes only films. */
  mp4File: ProFile
  wav: { path: string; name: string; durationS: number }
  narration: NarrationRecord
  /** For the card of the run. */
  notes: string[]
}

interface Production {
  script: Record<string, unknown>
  /** May name a voice. */
  prompt: string
  /** A project keeps its voice. */
  seriesKey?: string | null
  /** The user's own choice. */
  voiceId?: string | null
  deps: NarrationDeps
  questions: NarrationQuestions
  signal?: AbortSignal
  onStatus?(text: string): void
}

const GENDERS = { f: 'female', m: 'male', '': null } as const

/** Speaks a text, line by line, and joins it to one voice with the exact times of its lines. */
export async function produceNarration(production: Production): Promise<NarrationOutcome> {
  const {
    prompt,
    seriesKey = null,
    voiceId = null,
    deps,
    questions,
    signal,
    onStatus = () => {},
  } = production
  const script = normaliseScript(production.script)
  const { lines, language, voice } = script
  // Checked before a voice service is created, so an empty script costs nothing and sets nothing
  // up.
  if (lines.length === 0) throw new Error('Das Gateway hat ein Sprechertext-Skript ohne Zeilen geschickt.')
  const tts = await deps.createTts()
  const { storage } = deps
  const wished = pickNarrationVoice({ language, gender: voice.gender, prompt, seriesKey, storage, voiceId })
  const notes: string[] = []
  const note = (text: string) => void notes.push(text)
  const narrator = createNarrator({ ...production, tts, script, wished, onStatus, note })
  for (;;) {
    const reason = await narrator.speakMissing()
    // Going through the script keeps its order; the map of takes is in the order of speaking,
    // which differs once a line is made up later.
    const spoken = lines.flatMap((line) => {
      const take = narrator.spoken.get(line.id)
      return take ? [{ line, take }] : []
    })
    const [first] = spoken
    // Only a text without a single take fails here. Fewer takes are judged after the join.
    if (!first) throw new Error(`Der Sprechertext konnte nicht gesprochen werden: ${reason}`)

    onStatus('Sprecher-Datei wird zusammengesetzt…')
    const joined = await deps.join({
      lines: await Promise.all(
        spoken.map(async ({ line, take }) => ({
          id: line.id,
          data: new Uint8Array(await take.blob.arrayBuffer()),
          pauseAfterS: line.pauseAfterS,
        })),
      ),
      leadInS: LEAD_IN_S,
      defaultPauseS: voice.pauseS,
      wavName: WAV,
      mp4Name: MP4,
    })
    // The join gets no signal, so a stop during it takes effect here.
    signal?.throwIfAborted()
    if (!joined.ok)
      throw new Error(
        `Die Sprecher-Datei konnte nicht gebaut werden: ${joined.error || 'unbekannter Fehler'}`,
      )
    const { wavPath, mp4Path, mp4Bytes, mp4Error, durationS } = joined
    if (!mp4Path || !mp4Bytes?.length)
      throw new Error(
        `Das Analyse-Video zur Sprecher-Datei konnte nicht gebaut werden: ${mp4Error || 'unbekannter Fehler'}`,
      )

    // Covers both kinds of loss: of ten lines, one without a take and one skipped by the join make
    // two missing.
    const times = new Map(joined.lines.map((line) => [line.id, line]))
    const missing = lines.length - times.size
    // One of ten passes, two of ten raise the question. With fewer than ten lines a single hole is
    // enough.
    if (missing > HOLES * lines.length) {
      // An error from speaking goes first; the join's own error is used where all lines had a
      // take.
      const why = reason || joined.skipped[0]?.error || ''
      const answer = await questions.withHoles({ missing, total: lines.length, reason: why })
      signal?.throwIfAborted()
      if (answer === 'stop')
        throw new Error(`${missing} von ${lines.length} Zeilen des Sprechertexts fehlen: ${why}`)
      if (answer === 'again') {
        // A skipped line has a take that the join couldn't use. Unless it is deleted, the narrator
        // takes the line for spoken and the same audio comes back.
        for (const { id } of joined.skipped) narrator.spoken.delete(id)
        continue
      }
    }
    if (missing > 0)
      notes.push(`${missing} Zeile(n) konnten nicht gesprochen werden und fehlen in der Sprecher-Datei.`)
    // The first spoken line names the voice of the whole record, even where another provider took
    // over later.
    const { voiceProvider = null, voiceId: id = null } = first.take
    return {
      mp4File: { name: MP4, path: mp4Path, size: mp4Bytes.length },
      wav: { path: wavPath, name: WAV, durationS },
      narration: {
        file: WAV,
        duration_s: durationS,
        voice: { provider: voiceProvider, id, gender: GENDERS[narrator.gender] },
        lines: spoken.flatMap(({ line: { id: lineId, text, speaker } }) => {
          // Lines that the join skipped have no time and stay out of the record.
          const time = times.get(lineId)
          return time ? [{ id: lineId, text, speaker, start_s: time.start_s, end_s: time.end_s }] : []
        }),
      },
      notes,
    }
  }
}
