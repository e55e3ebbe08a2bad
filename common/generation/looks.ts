import type { VideoStyle } from './styles'

/** A request with the look that it should have, in the words that models know. */
export function withStyle(prompt: string, style: VideoStyle | null | undefined): string {
  if (!style) return prompt
  const { look, palette, camera, grade } = style.bible
  const scene = prompt.trim().replace(/[.\s]+$/, '')
  return `${scene}. Style: ${look}. Palette: ${palette.join(', ')}. Camera: ${camera}. Grade: ${grade}.`
}
