import { type CaptionStandard, checkCaptionCompliance, complianceSummary } from '@/common/captions'
import type { TimelineTrack } from '@/common/project'
import type { CaptionFormat } from './index'

interface CaptionExport {
  /** The file beside the film. */
  format: CaptionFormat
  /** The rules that the captions are held against first. */
  standard?: CaptionStandard
}

/** What a project's caption mode asks for beside the picture; the other modes ask for nothing. */
const CAPTION_EXPORTS: Readonly<Record<string, CaptionExport>> = {
  sidecar: { format: 'srt' },
  both: { format: 'srt' },
  stream: { format: 'srt', standard: 'broadcast' },
  cea608: { format: 'scc', standard: 'cea608' },
  cea708: { format: 'mcc', standard: 'cea708' },
}

export const captionExportOf = (mode: string | null | undefined): CaptionExport | null =>
  (mode && CAPTION_EXPORTS[mode]) || null

/** The question to ask before captions that break their standard go out; null when they keep it. */
export function complianceQuestion(
  tracks: readonly TimelineTrack[],
  standard: CaptionStandard | undefined,
): string | null {
  if (!standard) return null
  const captions = tracks
    .filter(({ type }) => type === 'caption' || type === 'text')
    .flatMap(({ clips }) => clips.filter(({ captionData }) => captionData))
  const { errors, warnings } = complianceSummary(checkCaptionCompliance(captions, standard))
  if (errors === 0) return null
  return `Caption compliance: ${errors} error(s) and ${warnings} warning(s) found for ${standard.toUpperCase()} standard.\n\nExport anyway?`
}
