/*
 * Measures the recorded lines, has the faulty ones spoken again within limits, and then stores
 * their length and word times. Measurements are kept by line id across the rounds, so only new
 * recordings are measured again. Failures are of two sorts: doubts, which end as warnings, and
 * real faults, which stop the run if they outlast the rounds. Nothing is stored until that
 * decision has been made.
 */
import { counted, messageOf, sum } from '@/common/basics'
import type { TranscriptWord } from '@/common/captions'
import type { AudioVerdict } from '@/common/media'
import type { StepControl } from '@/making/runs'
import { estimateSpeechSeconds } from '@/making/script'
import type { AutoDeps } from '../deps'
import { RunFault } from '../events'
import type { AutoVideoManifest } from '../records'
import { isPaid, lettersOf, linesToSpeak, providerFor, RETAKE_SHARE, speakerOf } from './lines'
import type { createSpeakers } from './speak'
import { checkTakes, failureText, type Probe } from './takes'

/** When each word is heard, for voices that don't tell: by its length and the pauses after it, between the silences. */
function estimateWordTimes(
  text: string,
  { durationS, leadingSilenceS, trailingSilenceS }: AudioVerdict,
  language: string,
): TranscriptWord[] {
  const words = text.split(/\s+/).filter(Boolean)
  const weights = words.map((word) => estimateSpeechSeconds(`${word}_`, { language }))
  // The last one's pause is the silence at the end.
  const last = words.at(-1)?.replace(/[.!?…,;:]+$/, '') ?? ''
  weights[weights.length - 1] = estimateSpeechSeconds(`${last}_`, { language })
  const total = sum(weights)
  // The time between the silences is shared out by weight. A recording of 5 s with 0.5 s of
  // silence at each end leaves 4 s; weights of 1 and 3 put the words at 500 to 1500 ms and 1500 to
  // 4500 ms. If the silences add up to more than the length, each word gets no time at all.
  const heardS = Math.max(0, durationS - leadingSilenceS - trailingSilenceS)
  let at = leadingSilenceS
  return words.map((word, index) => {
    const start = at
    at += (heardS * weights[index]!) / total
    return { text: word, start: Math.round(start * 1000), end: Math.round(at * 1000) }
  })
}

const ROUNDS = 2

/** Listens to every recording, has odd ones spoken again, and stops when one can't be used. */
export async function checkRecordings(
  { speak }: ReturnType<typeof createSpeakers>,
  { probeAudio, tell }: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
  reasons: Readonly<Record<string, string>>,
): Promise<void> {
  const { language } = ctl.state().brief
  const lines = linesToSpeak(ctl.state())
  const probes: Record<string, Probe> = {}
  // A copy, since the reasons from later takes are added to it.
  const hints = { ...reasons }

  async function check() {
    for (const { id } of lines) {
      const asset = ctl.state().assets.lines[id]
      if (!probeAudio || !asset?.path || probes[id]) continue
      ctl.throwIfStopped()
      // A measurement that fails becomes a result like others, so it is judged with the rest and
      // doesn't end the run by itself.
      probes[id] = await probeAudio(asset.path).catch((error) => ({
        success: false,
        error: messageOf(error),
      }))
    }
    const { assets } = ctl.state()
    // What was only odd when it was new has had its further takes.
    return checkTakes(lines, { assets: assets.lines, probes, language }).filter(
      ({ isDoubt, lineId }) => !isDoubt || !assets.lines[lineId]?.probed,
    )
  }

  // Letters that may be spoken again by paid services, for both rounds together. Lines without a
  // recording and lines of free services don't draw on it.
  let paidLetters = lettersOf(lines) * RETAKE_SHARE
  let failures = await check()
  for (let round = 1; round <= ROUNDS && failures.length > 0; round++) {
    const again = lines.filter((line) => {
      if (!failures.some(({ lineId }) => lineId === line.id)) return false
      const now = ctl.state()
      if (!now.assets.lines[line.id] || !isPaid(providerFor(now, speakerOf(line)))) return true
      // Subtracted even when the line is then refused, so no later paid line gets through. With
      // 100 letters left, lines of 60, 50 and 10 leave 40, -10 and -20: only the first is spoken
      // again.
      paidLetters -= line.text.length
      return paidLetters >= 0
    })
    if (again.length === 0) break
    const texts = failures.map((failure) => failureText(failure, hints)).join(' | ')
    tell({
      phase: 'warning',
      message: `Vertonung geprüft — ${counted(again.length, 'Zeile wird', 'Zeilen werden')} neu aufgenommen (Versuch ${round}/${ROUNDS}): ${texts}`,
    })
    // Must come before the next check, which skips measured lines and would judge the new take by
    // the old measurement.
    for (const { id } of again) delete probes[id]
    Object.assign(hints, await speak(again, round))
    failures = await check()
  }
  // Doubts may stay in the film. All else throws here, before anything is marked as checked.
  const useless = failures.filter(({ isDoubt }) => !isDoubt)
  if (useless.length > 0)
    throw new RunFault(
      `Vertonung fehlerhaft, der Lauf wurde gestoppt: ${useless.map((failure) => failureText(failure, hints)).join(' | ')}`,
      { faultCode: 'no-voice' },
    )
  for (const failure of failures) tell({ phase: 'warning', message: failureText(failure) })

  // `probed` is set only now, after the rounds, because `check` drops doubts about lines that have
  // it. Lines whose measurement failed stay unmarked. Word times from the service are kept;
  // estimated ones only fill a gap.
  await ctl.keep(({ assets }) => {
    const checked = Object.entries(assets.lines).map(([id, asset]) => {
      const probe = probes[id]
      if (!probe?.success || probe.durationS <= 0) return [id, asset]
      const words = asset.words?.length ? asset.words : estimateWordTimes(asset.text, probe, language)
      return [id, { ...asset, durationS: probe.durationS, probed: true, words }]
    })
    return { assets: { ...assets, lines: Object.fromEntries(checked) } }
  })
}
