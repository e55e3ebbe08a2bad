/*
 * Writes marker rows as CSV text and names the file for it. The values of a line have to stay in
 * the order of the header's columns.
 */
import { formatTimecode } from '@/common/time'
import { MARKER_CATEGORY_LABELS, type MarkerRow } from './rows'

const HEADER = 'Name,Beschreibung,In,Out,Dauer,Farbe,Kategorie'

/**
 * Times before the start are written as zero, and a missing or zero rate counts as 30.
 */
export const formatMarkerTime = (seconds: number, fps?: number) =>
  formatTimecode(Math.max(0, seconds), fps || 30)

const field = (text: string) => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

function categoryText(row: MarkerRow): string {
  const label = MARKER_CATEGORY_LABELS[row.category] ?? row.category
  return row.kind === 'clip' && row.clipName ? `${label} (${row.clipName})` : label
}

export function markersToCsv(rows: MarkerRow[], fps?: number): string {
  const lines = rows.map((row) => {
    const times = [row.in, row.out, row.duration].map((time) => formatMarkerTime(time, fps))
    return [row.name, row.comment, ...times, row.color, categoryText(row)].map(field).join(',')
  })
  // The empty last entry ends the text with a line break, even without rows.
  return [HEADER, ...lines, ''].join('\r\n')
}

export function markerCsvFileName(projectName: string | null | undefined): string {
  // A name of nothing but spaces is empty after trimming, so the fallback is needed twice.
  const name = (projectName || 'Projekt').replace(/[\\/:*?"<>|]+/g, '_').trim()
  return `${name || 'Projekt'}_Marken.csv`
}
