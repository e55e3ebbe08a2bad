import type { Vdm2Record } from '@/common/analysis'
import { mayFail } from '@/common/basics'
import { desktop } from '@/host/bridge'
import { analysisBridge } from '../bridge'
import { buildProseReport } from '../prose'
import { recordRejectionReason } from './check'
import { besideKeyOf, fileKey, pathOf } from './file'
import { indexedRecord, indexRecord } from './recordIndex'
import type { UploadAnalysis, UploadFile } from './types'

export const readBytes = async (jsonPath: string): Promise<Uint8Array<ArrayBuffer>> =>
  new Uint8Array(await analysisBridge().readRecord({ jsonPath }))

/** The report for whoever plans from the record; null when it can't be written. */
export const proseOf = (record: Vdm2Record): Blob | null =>
  mayFail(
    '[vdm2ForUpload] prose report failed; falling back to the technical one:',
    () => new Blob([buildProseReport(record)], { type: 'text/markdown' }),
  )

export const jsonBlob = (bytes: Uint8Array<ArrayBuffer>) => new Blob([bytes], { type: 'application/json' })

/** File systems round times apart from each other. */
const SAME_TIME_MS = 2

/** Earlier records give the size of such films as it is stored, and not as the pictures are seen. */
const isStoredAside = ({ recordVersion, media }: Vdm2Record) =>
  Number(recordVersion) < 2 && (media?.video?.display_rotation ?? 0) % 180 === 90

/** Stopped before the film was seen once: nobody can plan from that. */
const isEmpty = ({ run, stages }: Vdm2Record) => Boolean(run?.cancelled) && !stages?.shots

/** The analysis of an earlier day, while the file is still the one that was analysed. */
export async function keptRecordFor(file: UploadFile): Promise<UploadAnalysis | null> {
  const path = pathOf(file)
  if (!path || !globalThis.desktopApi?.vdm2) return null
  const { fs, system } = desktop()
  const facts = await fs.stat(path).catch(() => null)
  if (!facts?.success) return null
  const key = fileKey({ ...file, path, size: facts.size })
  const folder = await system.getPath('userData').catch(() => null)
  // Where the first look came to nothing, one beside it may have seen something.
  const places = [key, besideKeyOf(key)].flatMap((name) => [
    indexedRecord(name),
    folder && `${folder}/vdm2/keep/${name}/vdm2.json`,
  ])
  for (const jsonPath of places) {
    if (!jsonPath) continue
    try {
      const bytes = await readBytes(jsonPath)
      const record = JSON.parse(new TextDecoder().decode(bytes)) as Vdm2Record
      const analysedAt = record.source?.modified_ms ?? 0
      if (recordRejectionReason(record) || Math.abs(analysedAt - facts.mtimeMs) > SAME_TIME_MS) continue
      if (isStoredAside(record) || isEmpty(record)) continue
      indexRecord(key, jsonPath)
      return {
        analysisBlob: jsonBlob(bytes),
        reportBlob: proseOf(record),
        jsonPath,
        bytes: bytes.length,
        engine: 'vdm2',
        transport: 'gespeicherte Analyse',
        cached: true,
        kept: true,
        record,
      }
    } catch {
      // Gone or broken: the next place may have it.
    }
  }
  return null
}

export async function keptRecordsFor(reference: UploadFile, targets: readonly UploadFile[]) {
  const [kept, ...others] = await Promise.all([reference, ...targets].map(keptRecordFor))
  return { reference: kept ?? null, targets: others }
}

/** Whether nobody could hear what is said in a film, and now somebody can: users may load speech at any time. */
export async function canBeHeardNow({ record: { run } }: UploadAnalysis): Promise<boolean> {
  if (!run?.warnings?.some(({ stage }) => stage === 'asr')) return false
  const state = await analysisBridge()
    .status()
    .catch(() => null)
  return state?.runtime.hearsSpeech ?? false
}
