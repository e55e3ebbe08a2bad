/*
 * Builds the report and subtitles from one record and hands them to the host for writing, one
 * after the other.
 */
import type { Vdm2Record } from '@/common/analysis'
import { analysisBridge } from '@/making/analysis/bridge'
import { buildMarkdownReport } from './markdown'
import { buildTranscriptFile } from './transcript'

/** Puts the report, and subtitles where somebody speaks, beside the record. */
export async function writeReportArtifacts(record: Vdm2Record, outDir: string) {
  const { writeArtifact } = analysisBridge()
  const written: { path: string; bytes: number }[] = []
  // Keeps the host's answers in the order of writing. The report must stay first, because its path
  // is taken from the first entry.
  const write = async (name: string, content: string) => {
    written.push(await writeArtifact({ outDir, name, content }))
  }
  const markdown = buildMarkdownReport(record)
  await write('vdm2-report.md', markdown)
  // An empty result means no speech, and then neither subtitle file is written.
  const srt = buildTranscriptFile(record, 'srt')
  if (srt) {
    await write('transcript.srt', srt)
    await write('transcript.vtt', buildTranscriptFile(record, 'vtt'))
  }
  return { written, markdown, reportPath: written[0]?.path ?? null }
}
