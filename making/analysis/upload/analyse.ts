/*
 * Runs a local analysis of an uploaded video and returns its record and a readable report as
 * blobs. A request gets a key from its file, waits its turn under that key, stages the file, runs
 * the engine and remembers where the record lies before checking it. An earlier record for the
 * same file is passed in as a base. The staged source is released at the end, whatever happened in
 * between.
 */
import type { Vdm2Record } from '@/common/analysis'
import { jsonOrNull } from '@/common/basics'
import { desktop } from '@/host/bridge'
import { type AnalysisEvent, analyzeClipLocal } from '../client'
import type { AnalysisPreset } from '../presets'
import { eventWords } from '../words'
import { isReused, MAX_ANALYSIS_BYTES, recordRejectionReason } from './check'
import { besideKeyOf, fileKey, staged } from './file'
import { jsonBlob, proseOf, readBytes } from './kept'
import { inTurn, isUnderWay } from './lanes'
import { indexedRecord, indexRecord } from './recordIndex'
import type { AnalysisOrder, UploadAnalysis, UploadFile } from './types'

const UPLOAD_PRESET: AnalysisPreset = 'balanced'

interface UploadOptions {
  /** Names the video in messages. */
  label?: string
  signal?: AbortSignal
  onProgress?: (event: AnalysisEvent) => void
  skip?: string[]
  order?: AnalysisOrder | null
  /** Looks at a video a second time beside the first, instead of after it. */
  alongside?: boolean
}

/** The technical report, where no other one can be written. */
async function technicalReport(path: string | null): Promise<Blob | null> {
  const { fs } = desktop()
  // A missing path, a failed read and an unsuccessful answer all end in null, since a missing
  // report should not fail the analysis.
  const answer = path ? await fs.readFile(path).catch(() => null) : null
  return answer?.success ? new Blob([new Uint8Array(answer.data)], { type: 'text/markdown' }) : null
}

/**
 * Reads and checks a record in order of cost: readable at all, small enough, valid JSON, then
 * acceptable to the gateway. Each failure throws its own message with the label in it.
 */
async function read(jsonPath: string, label: string) {
  const bytes = await readBytes(jsonPath).catch(() => null)
  if (!bytes) throw new Error(`VDM2 produced no readable record for the ${label} clip (${jsonPath})`)
  // Checked on the raw bytes before decoding, so an oversized record is not parsed.
  if (bytes.length > MAX_ANALYSIS_BYTES) {
    const [size, limit] = [(bytes.length / 1e6).toFixed(0), MAX_ANALYSIS_BYTES / 1e6]
    throw new Error(
      `${label}_analysis is ${size} MB, over the gateway's ${limit} MB limit. Shorten the clip or use a lighter preset.`,
    )
  }
  const record = jsonOrNull<Vdm2Record>(new TextDecoder().decode(bytes))
  if (!record) throw new Error(`${label}_analysis is not valid JSON`)
  const reason = recordRejectionReason(record)
  if (reason) throw new Error(`${label}_analysis would be rejected by the gateway: ${reason}`)
  return { bytes, record }
}

/** Analyses a video for somebody who plans from its record; what earlier analyses found is not measured again. */
export async function analyseForUpload(
  file: UploadFile,
  { label = 'clip', signal, onProgress, skip = [], order, alongside = false }: UploadOptions = {},
): Promise<UploadAnalysis> {
  if (!file) throw new Error(`analyseForUpload: no file given for "${label}"`)
  const plainKey = fileKey(file)
  const besideKey = besideKeyOf(plainKey)
  // The second key is used only if the caller wants it and the first is busy. Otherwise the
  // request queues behind the one under way.
  const key = alongside && isUnderWay(plainKey) ? besideKey : plainKey
  const { only = [], ranges, sampleEvery_s, sceneEvery = 1, timeOffset_s } = order?.vdm2 ?? {}
  return inTurn(key, async () => {
    // The signal may have been aborted while this request waited, and then staging the file would
    // be wasted.
    signal?.throwIfAborted()
    const source = await staged(file, label)
    try {
      // Looks for an earlier record under both keys, whichever one this run uses. Options at their
      // default are left out altogether, so sceneEvery appears only above 1 and empty lists do
      // not.
      const result = await analyzeClipLocal({
        sourcePath: source.path,
        preset: UPLOAD_PRESET,
        mediaId: key,
        baseRecord: indexedRecord(plainKey) ?? indexedRecord(besideKey) ?? undefined,
        ...(skip.length > 0 && { skip }),
        ...(only.length > 0 && { only }),
        ...(ranges && { ranges }),
        ...(sampleEvery_s && Object.keys(sampleEvery_s).length > 0 && { sampleEvery_s }),
        ...(sceneEvery > 1 && { sceneEvery }),
        timeOffset_s,
        signal,
        onEvent: (event) => onProgress?.({ ...event, summary: eventWords(event) }),
      })
      // The kept copy is preferred for the index and for the caller, while the content below is
      // read from this run's own output.
      const jsonPath = result.keptPath ?? result.jsonPath
      // What was found before a stop need not be found again.
      indexRecord(key, jsonPath)
      signal?.throwIfAborted()
      // A run can also end as cancelled without this signal, and its partial record must not pass
      // as a result.
      if (result.cancelled) throw new Error('Die Analyse wurde abgebrochen.')
      const { bytes, record } = await read(result.jsonPath, label)
      // Takes the last part of the path that is not empty, with either kind of slash, so "/a/b/"
      // gives "b".
      const folder = (result.outDir || result.jsonPath).split(/[\\/]/).findLast(Boolean)
      return {
        analysisBlob: jsonBlob(bytes),
        reportBlob: proseOf(record) ?? (await technicalReport(result.reportPath)),
        // What is added to it must be there for the next analysis.
        jsonPath,
        bytes: bytes.length,
        engine: 'vdm2',
        transport: `lokaler Sidecar (${folder ?? 'unbekannt'})`,
        cached: isReused(record, only),
        kept: false,
        record,
      }
    } finally {
      source.release()
    }
  })
}
