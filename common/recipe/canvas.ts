import { commonDivisor } from '@/common/basics'
import type { DuzRecipe } from './types'

const FULL_HD = { width: 1920, height: 1080 }

/** The picture that a recipe asks for; older ones say it elsewhere. */
export function canvasFromRecipe(recipe: DuzRecipe | null | undefined) {
  const { render_settings: render, source } = recipe ?? {}
  const sizeOf = (side: 'width' | 'height') =>
    render?.[side] || render?.resolution?.[side] || source?.resolution?.[side] || FULL_HD[side]
  const [width, height] = [sizeOf('width'), sizeOf('height')]
  return { width, height, aspectRatio: aspectRatioFor(width, height) }
}

/** Always from the size: a label of its own once made upright films call themselves wide. */
function aspectRatioFor(width: number, height: number): string {
  const [across, down] = [Math.round(Number(width)), Math.round(Number(height))]
  if (!(across > 0 && down > 0)) return '16:9'
  const divisor = commonDivisor(across, down)
  return `${across / divisor}:${down / divisor}`
}

export const frameRateOf = (recipe: DuzRecipe | null | undefined): number =>
  recipe?.render_settings?.fps || recipe?.source?.fps || 30
