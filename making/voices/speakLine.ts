/*
 * Turns one script line into one sound and its length. The line is directed, then cut into pieces.
 * A single piece for ElevenLabs first tries the call that also times the words; whatever can't go
 * that way is spoken piece by piece through tts.speak, measured and joined.
 */
import { messageOf } from '@/common/basics'
import { world } from '@/making/world'
import { directLine, splitLineForTts } from './directLine'
import { VoiceFault } from './fault'
import { joinTakes } from './joinTakes'
import type { ScriptLine, SpeechOptions, SpokenLine, TtsService } from './types'

/** Seconds of a sound, from its metadata alone; 0 for what can't be read. */
async function measureAudioDuration(audio?: Blob | null, { timeoutMs = 5000 } = {}): Promise<number> {
  if (!audio) return 0
  const address = URL.createObjectURL(audio)
  try {
    return (await world.media.read(address, 'audio', { timeoutMs }))?.duration ?? 0
  } finally {
    // An object URL keeps its blob in memory until it's revoked, so this has to run even when
    // reading throws.
    URL.revokeObjectURL(address)
  }
}

export interface LineOptions extends SpeechOptions {
  tts: TtsService
  measure?: (audio: Blob) => Promise<number>
  wantTimestamps?: boolean
}

/** Speaks one line, in pieces where it is too long for one request. */
export async function synthesiseLine(line: ScriptLine, options: LineOptions): Promise<SpokenLine> {
  const { tts, provider = 'elevenlabs', voiceId, modelId, wantTimestamps = true } = options
  const { measure = measureAudioDuration, language, speed, refAudio, convert, retakeRound } = options
  const { text, options: directed } = directLine(line, options)
  const [first, ...others] = splitLineForTts(text)
  // Stops before any service is asked, so an empty line costs nothing.
  if (!first) throw new Error(`Zeile ${line.id} ist leer.`)
  const speech: SpeechOptions = {
    ...directed,
    voiceId,
    modelId,
    ...(language && { languageCode: language }),
    ...(speed && { speed }),
    ...(refAudio && { refAudio }),
    ...(convert && { convert: true }),
    ...(retakeRound && { retakeRound }),
  }
  const spoken = { lineId: line.id, text: line.text, speaker: line.speaker, words: null }
  // Only an undivided line can get word times; a split one always ends with words null.
  if (others.length === 0 && wantTimestamps && provider === 'elevenlabs' && tts.speakWithTimestamps) {
    try {
      const { blob, words, model } = await tts.speakWithTimestamps(first, speech)
      const timed = { words: words.length > 0 ? words : null, voiceModel: model ?? blob.model ?? null }
      return { ...spoken, blob, durationS: await measure(blob), ...timed }
    } catch (error) {
      // What was broken off may be paid for already.
      if (error instanceof VoiceFault && error.faultCode === 'unreachable') throw error
      // Other faults cost only the word times: the same piece is spoken again below, and a fault
      // that lasts is thrown from there.
      console.warn('[autovideo] timestamped TTS unavailable, falling back:', messageOf(error))
    }
  }
  const takes = []
  let durationS = 0
  for (const piece of [first, ...others]) {
    const take = await tts.speak(piece, { ...speech, provider })
    // Added up take by take, before joining: pieces of 4 s and 3 s make 7 s.
    durationS += await measure(take)
    takes.push(take)
  }
  const [take] = takes
  const isSplit = takes.length > 1
  // Takes that say nothing about converting don't count. True and undefined give true, true and
  // false give false, and with no report at all the field is left out.
  const reported = takes.filter(({ converted }) => converted !== undefined)
  return {
    ...spoken,
    blob: isSplit ? await joinTakes(takes) : take!,
    durationS,
    voiceModel: take!.model ?? null,
    ...(isSplit && { split: takes.length }),
    ...(reported.length > 0 && { converted: reported.every(({ converted }) => converted) }),
    ...(take!.convertError && { convertError: take!.convertError }),
  }
}
