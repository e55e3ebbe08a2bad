/*
 * Turns the colour, depth and backdrop readings of a clip into a bulleted list of English
 * sentences. The clip-wide reading gives the average luma, contrast, saturation and warmth, while
 * the per-shot readings add the range between shots and the shot counts. A sentence without its
 * measurement is handed on as a false or null entry, and the last sentence names what was not
 * measured. The pacing text shares the per-shot luma list collected here.
 */
import { extentOf, mean } from '@/common/basics'
import { backdropLuma, backdropSummary } from '../../measures/backdrop'
import { bandWord, lumaOfLightness, warmthWords } from '../../measures/colours'
import { bullets, count, measured, percent } from '../forms'
import type { ProseInputs } from '../inputs'

/** How bright the shots are, where that was measured. */
export const lumasOf = (color: ProseInputs['look']['color']): number[] =>
  (color?.per_shot ?? []).flatMap(({ brightness }) => lumaOfLightness(brightness) ?? [])

export function look({ color, depth, media, scene }: ProseInputs['look']): string {
  const { clip, per_shot: perShot = [] } = color ?? {}
  const layers = depth?.per_shot ?? []
  const backdrop = backdropSummary(scene)
  // Per-shot colour alone does not keep the section: without a clip-wide reading, a depth layer or
  // a backdrop the result is an empty string.
  if (!clip && layers.length === 0 && !backdrop) return ''
  const luma = lumaOfLightness(clip?.brightness)
  const lumas = lumasOf(color)
  // With no measured shot this range has no meaning, so the sentence below prints it only when
  // there are at least two lumas.
  const [darkest, brightest] = extentOf(lumas)
  const contrast = bandWord(clip?.contrast, [12, 25], ['flat', 'moderate in contrast', 'contrasty'])
  const saturation = bandWord(clip?.saturation, [20, 45], ['muted', 'moderately saturated', 'saturated'])
  const cast = warmthWords(clip?.warmth)
  // The closing sentence lists the luma behind the subject as not measured exactly when this is
  // null, so the two statements cannot contradict each other.
  const behind = backdropLuma(backdrop)
  return bullets([
    luma !== null &&
      `The picture averages ${luma} luma out of 255${lumas.length > 1 ? `, running ${darkest} to ${brightest} across the shots` : ''}.`,
    contrast && `The spread from its darkest to its lightest pixels reads ${contrast}.`,
    saturation && `Colour reads ${saturation} across the clip.`,
    cast &&
      (cast.hue
        ? `The picture runs ${cast.strength} ${cast.hue}, held across the clip.`
        : 'No colour cast is measured on the neutrals.'),
    layers.length > 0 &&
      `Depth separates the frame into layers: the foreground occupies ${percent(mean(layers.map((one) => one.foreground_fraction ?? 0)))} of the depth field on average, across ${count(layers.length, 'shot')}.`,
    behind !== null && `The area behind the subject sits at ${behind} luma out of 255, ${backdrop!.name}.`,
    typeof media.duration_s === 'number' &&
      perShot.length > 0 &&
      `Measured across ${count(perShot.length, 'shot')} of the ${measured(media.duration_s, 1)}s clip.`,
    `Not measured: background blur, depth of field,${behind === null ? ' the luma behind the subject,' : ''} bloom, chromatic aberration, grain, vignette.`,
  ])
}
