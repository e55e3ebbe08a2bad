import { isRecord, listIn } from '@/common/basics'
import type { Entity, Scene, Shot } from '../records'
import { meantIn } from '../words/characters'
import { cleanText, memberOf } from '../words/values'
import { parseNarrationLine } from './lines'
import { type ReadLine, scenePictures } from './pictures'
import { parseShot } from './shots'

function readLines(
  raw: unknown,
  sceneId: string,
  entities: readonly Entity[],
  warnings: string[],
): ReadLine[] {
  const rows = listIn(raw)
  const lines: ReadLine[] = []
  rows.forEach((row, position) => {
    const isLast = position === rows.length - 1
    const line = parseNarrationLine(row, {
      sceneId,
      index: lines.length,
      isLast,
      entities,
      warnings,
    })
    if (line) lines.push({ line, raw: row })
  })
  return lines
}

function parseScene(
  raw: Record<string, unknown>,
  number: number,
  entities: readonly Entity[],
  warnings: string[],
): Scene | null {
  const id = `sc${number}`
  const title = cleanText(raw.title, 120) || `Szene ${number}`
  const written = memberOf(raw, 'environment_id', 'environmentId')
  const environmentId = meantIn(entities, written)?.id ?? null
  if (cleanText(written) && !environmentId)
    warnings.push(`Szene "${title}" nennt unbekannten Ort "${written}".`)

  const lines = readLines(raw.narration, id, entities, warnings)
  const pictures = scenePictures(lines, raw.shots, (count) =>
    warnings.push(
      `Szene "${title}": ${count} Bilder standen neben den Sätzen statt darin — der Reihe nach zugeordnet.`,
    ),
  )
  const shots: Shot[] = []
  const firstOfLine = new Map<string, string>()
  const idNow = new Map<unknown, string>()
  for (const { raw: picture, lineId, part, partOf } of pictures) {
    const shot = parseShot(picture, {
      sceneId: id,
      index: shots.length,
      entities,
      previousIds: shots.at(-1)?.entityIds ?? [],
      lineId,
      warnings,
    })
    if (!shot) continue
    const first = (partOf && idNow.get(partOf)) || (part > 0 && lineId ? firstOfLine.get(lineId) : undefined)
    if (first) shot.partOf = first
    if (lineId && !firstOfLine.has(lineId)) firstOfLine.set(lineId, shot.id)
    if (isRecord(picture)) idNow.set(picture.id, shot.id)
    shots.push(shot)
  }
  const light = cleanText(raw.light, 200)
  const narration = lines.map(({ line }) => line)
  if (shots.length > 0) return { id, title, environmentId, ...(light && { light }), narration, shots }
  warnings.push(`Szene "${title}" hat keine verwertbaren Shots — übersprungen.`)
  return null
}

/** Scenes as a model or an earlier reading wrote them; `startIndex` is for one that is read by itself. */
export function parseScenes(
  raw: unknown,
  { entities, startIndex = 0 }: { entities: readonly Entity[]; startIndex?: number },
): { scenes: Scene[]; errors: string[]; warnings: string[] } {
  const rows = isRecord(raw) ? raw.scenes : raw
  const warnings: string[] = []
  if (!Array.isArray(rows) || rows.length === 0)
    return { scenes: [], errors: ['Keine Szenen im Modell-Output gefunden.'], warnings }
  const scenes = rows.flatMap((row, position) =>
    isRecord(row) ? (parseScene(row, startIndex + position + 1, entities, warnings) ?? []) : [],
  )
  return { scenes, errors: [], warnings }
}
