import type { Vdm2Record } from '@/common/analysis'
import { orThrow } from '@/common/results'
import { clock } from '@/common/time'
import { desktop } from '@/host/bridge'
import {
  type AnalysisEvent,
  analyseForUpload,
  analysisBridge,
  canBeHeardNow,
  keptRecordFor,
  type UploadAnalysis,
  type UploadFile,
} from '@/making/analysis'
import { loadSavedAnalysisText } from '@/making/chat/saved'
import { fileOnDisk } from '@/making/world/media'
import type { AutoBrief } from '../brief'
import type { Listening } from '../deps'

export type Reference = NonNullable<AutoBrief['reference']>

export interface AnalysedReference
  extends Pick<UploadAnalysis, 'record' | 'analysisBlob' | 'reportBlob' | 'transport'> {
  engine: string
}

export const SAVED = 'gespeichert'

/** What the rhythm and the story of a film are read from. */
const NEEDED = ['shots', 'flow', 'color', 'music', 'ocr', 'scene']

/** Whether somebody looked at all of the film, and not only for a few things or at a stretch of it. */
const isWhole = ({ record: { run } }: UploadAnalysis) =>
  !run?.cancelled &&
  NEEDED.every((stage) => {
    const { ranges, looks = [] } = run?.stageCoverage?.[stage] ?? {}
    const isEveryShot = looks.every(({ sceneEvery = 1 }) => sceneEvery === 1)
    const isDone = run?.stagesCompleted?.includes(stage) && !ranges && isEveryShot
    // What can't be found out here would not be found the next time either.
    return isDone || run?.warnings?.some((warning) => warning.stage === stage)
  })

export const canAnalyse = (): Promise<boolean> =>
  Promise.resolve()
    .then(() => analysisBridge().status())
    .then(
      ({ runtime }) => runtime.isReady,
      () => false,
    )

/** The analysis of an earlier run, while the file is as it was then. */
export async function keptAnalysis(file: UploadFile): Promise<UploadAnalysis | null> {
  const kept = await keptRecordFor(file)
  return kept && isWhole(kept) && !(await canBeHeardNow(kept)) ? { ...kept, transport: SAVED } : null
}

/** Analyses a file where it lies, and tells how far it is. */
export function analysed(
  file: UploadFile,
  label: string,
  { signal, onEvent }: Listening,
): Promise<UploadAnalysis> {
  const began = Date.now()
  const onProgress = ({ stage, summary, progress }: AnalysisEvent) =>
    onEvent({ stage, summary: `${summary} · ${clock(Math.floor((Date.now() - began) / 1000))}`, progress })
  return analyseForUpload(file, { label, skip: ['depth'], signal, onProgress })
}

/** An analysis that the user saved takes the place of a new one. */
export async function savedAnalysis({ saved }: Reference): Promise<AnalysedReference> {
  const { id, kind, name } = saved as { id: string; kind?: string; name?: string }
  let text: string
  try {
    text = await loadSavedAnalysisText({ id, kind })
  } catch (error) {
    const reason = error instanceof Error ? error.message : ''
    throw new Error(
      `Die gespeicherte Analyse wurde nicht gefunden (${name || id}) — bitte eine andere wählen oder das Video als Referenz anhängen. ${reason}`.trimEnd(),
    )
  }
  return {
    record: JSON.parse(text) as Vdm2Record,
    analysisBlob: new Blob([text], { type: 'application/json' }),
    reportBlob: null,
    engine: SAVED,
    transport: SAVED,
  }
}

/** A picture as a film that stands still, since the engine takes only films. */
async function standingFilm({ sourcePath, name }: Reference): Promise<UploadFile> {
  const made = await desktop().ffmpegEncodeAPI.stillVideoFromImage({ inputPath: sourcePath })
  const { bytes } = orThrow(made, 'Das Bild konnte nicht in ein Standbild-Video gewandelt werden.')
  return new File([new Uint8Array(bytes)], `${name.replace(/\.[^.]+$/, '')}-still.mp4`, {
    type: 'video/mp4',
    lastModified: 0,
  })
}

export const fileOf = (reference: Reference): Promise<UploadFile> =>
  reference.kind === 'image' ? standingFilm(reference) : fileOnDisk(reference.sourcePath)
