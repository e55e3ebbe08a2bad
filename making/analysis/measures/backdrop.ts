/*
 * Reduces the backdrops of the shots to one colour for the whole film and weighs that colour as a
 * brightness from 0 to 255.
 */
import type { AnalysisStages } from '@/common/analysis'
import { median } from '@/common/basics'
import { hexOfRgb } from '@/common/colour'
import { colourNameOfHex } from './colours'

/** The colour behind people, things and writing; it varies where shots stand before differently named ones. */
export function backdropSummary(scene: AnalysisStages['scene'] | null | undefined) {
  const perShot = (scene?.per_shot ?? [])
    .flatMap(({ shot = 0, backdrop }) => {
      const rgb = backdrop?.rgb
      // Shots without exactly three channels drop out; with none left the summary is null, not
      // black.
      if (rgb?.length !== 3) return []
      const hex = backdrop?.hex || hexOfRgb(rgb)
      return [{ shot, rgb, hex, name: colourNameOfHex(hex), method: backdrop?.method ?? null }]
    })
    .sort((a, b) => a.shot - b.shot)
  if (perShot.length === 0) return null
  // Each channel has its own median, so one odd shot hardly counts: reds of 10, 20 and 200 give
  // 20. The mix may be no shot's colour.
  const rgb = [0, 1, 2].map((channel) => Math.round(median(perShot.map((one) => one.rgb[channel]!))))
  const hex = hexOfRgb(rgb)
  const names = new Set(perShot.map(({ name }) => name))
  return { rgb, hex, name: colourNameOfHex(hex), perShot, varies: names.size > 1 }
}

type BackdropSummary = ReturnType<typeof backdropSummary>

export function backdropLuma(summary: BackdropSummary): number | null {
  if (!summary) return null
  const [red = 0, green = 0, blue = 0] = summary.rgb
  return Math.round(0.2126 * red + 0.7152 * green + 0.0722 * blue)
}
