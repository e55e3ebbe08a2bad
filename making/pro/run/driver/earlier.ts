import { desktop } from '@/host/bridge'
import { keptRecordsFor } from '@/making/analysis'
import type { SavedPlan } from '@/making/chat/saved'
import { proRunExists } from '@/making/pro/gateway'
import { GOES_ON, resumeNotice } from '../checkpoint/resume'
import { isThere } from '../checkpoint/store'
import type { ProCheckpoint, SpokenText } from '../checkpoint/types'
import type { ProBuiltCut, ProWaveInput } from '../wave/types'

/** The film that goes with a voice, made anew from the voice where it has gone. */
async function blackFilm({ mp4File, wav }: SpokenText): Promise<SpokenText['mp4File'] | null> {
  if (await isThere(mp4File.path)) return mp4File
  const joined = await desktop().narration.join({
    lines: [{ id: 'all', path: wav.path, pauseAfterS: 0 }],
    leadInS: 0,
    mp4Name: mp4File.name,
  })
  if (!joined.ok || !joined.mp4Path) return null
  return { ...mp4File, path: joined.mp4Path, size: joined.mp4Bytes?.length ?? mp4File.size }
}

/** What an earlier run of the same request was given to say or has said, while the gateway still knows what for. */
async function narrationBefore(
  known: ProCheckpoint['narration'],
): Promise<ProCheckpoint['narration'] | null> {
  const requestId = known?.script.request_id
  if (!known || typeof requestId !== 'string' || (await proRunExists(requestId)) === false) return null
  const { script, spoken } = known
  if (!spoken || !(await isThere(spoken.wav.path))) return { script }
  const mp4File = await blackFilm(spoken).catch(() => null)
  return mp4File ? { script, spoken: { ...spoken, mp4File } } : { script }
}

/** Where a run without a director goes on that was stopped. */
export type Earlier = { notice: string } & (
  | { from: 'finish'; built: ProBuiltCut }
  | { from: 'plan'; input: Partial<ProWaveInput> & { replay: SavedPlan } }
  | { from: 'text'; script: Record<string, unknown>; spoken?: SpokenText }
)

/** The cut that was paid for, with what it is cut from. */
async function paidPlan({ plan, material, laying }: ProCheckpoint) {
  if (!plan || !material) return null
  const { sourceFiles, narrationMedia } = material
  const paths = sourceFiles.map(({ path }) => path)
  if (narrationMedia?.wav) paths.push(narrationMedia.wav.path)
  if (!(await Promise.all(paths.map(isThere))).every(Boolean)) return null
  const [first] = sourceFiles
  const targets = first ? (await keptRecordsFor(first, sourceFiles)).targets : []
  const analyses = { reference: null, targets, target: targets[0] ?? null }
  return { ...material, analyses, replay: plan, laying: laying ?? null }
}

export async function earlierRun(record: ProCheckpoint | null): Promise<Earlier | null> {
  // A director goes on by itself.
  if (!record || record.directorState) return null
  const { phase, built } = record
  if (phase === 'finishing' && built && (await isThere(built.projectPath)))
    return { from: 'finish', built, notice: resumeNotice({ from: 'finish', built }) }
  const input = await paidPlan(record)
  if (input) {
    const point = { from: 'plan', wave: 1, built: null, replan: false, plan: input.replay } as const
    return { from: 'plan', input, notice: resumeNotice(point) }
  }
  const known = await narrationBefore(record.narration)
  const done = known?.spoken ? 'gesprochen, der Schnitt wird geplant.' : 'geschrieben und wird gesprochen.'
  return known ? { from: 'text', ...known, notice: `${GOES_ON}Der Text ist ${done}` } : null
}
