import { quoted } from '../kinds'
import type { Entity } from '../records'
import { meantIn } from '../words/characters'
import { type OutlineRow, rowPlace } from '../words/sceneRows'

/** Scenes that repeat another one, or after which nothing is different. */
export function sceneOutcomeFaults(rows: readonly OutlineRow[]): string[] {
  const seen = new Map<string, number>()
  return rows.flatMap((row, index) => {
    const faults: string[] = []
    const beat = row.beat ?? ''
    const key = beat
      .toLowerCase()
      .replace(/[^a-z0-9à-ÿ ]/g, '')
      .trim()
    const first = seen.get(key)
    if (key && first !== undefined)
      faults.push(
        `Scenes ${first} and ${index + 1} have the same beat ("${beat}"). Each scene must move the story somewhere new.`,
      )
    else if (key) seen.set(key, index + 1)
    if (!row.outcome?.trim())
      faults.push(
        `Scene ${index + 1} ("${row.title ?? ''}") has no "outcome": say what is different after it, which a later scene builds on.`,
      )
    return faults
  })
}

/** Whether the scenes move through enough places, and use each that was described. */
export function checkPlaces(
  rows: readonly OutlineRow[],
  entities: readonly Entity[],
  minPlaces: number,
): string[] {
  const places = entities.filter(({ kind }) => kind === 'environment')
  const used = new Set(rows.flatMap((row) => meantIn(places, rowPlace(row))?.id ?? []))
  const faults: string[] = []
  if (used.size < minPlaces) {
    const where = used.size > 0 ? `only ${[...used].join(', ')}` : 'no environment entity'
    faults.push(
      `scene_outline is set in ${where} — the video needs at least ${minPlaces} different environments, each described as its own "environment" entity and named as "environment_id" by at least one scene, with the environment_id changing between scenes.`,
    )
  }
  const unused = places.flatMap(({ id }) => (used.has(id) ? [] : id))
  if (unused.length > 0)
    faults.push(
      `environment entity ${quoted(unused)} is never the "environment_id" of a scene — set a scene there or remove it.`,
    )
  return faults
}
