/*
 * Runs a clip's colour settings over pixels, in the order in which simpleColorGrade lists their
 * parts. Neighbouring CSS filters are collected and drawn together through one canvas; a part with
 * pixel operations flushes them first, so that it works on their result.
 */
import { applyColorPixelOps, type SimpleColor, simpleColorGrade } from '@/common/effects'
import { canvasOf, emptyCanvas, pixelsOf } from '../../canvas'
import { copyPixels } from '../../pixels'
import type { Pixels } from '../../types'

function filtered(image: Pixels, filter: string): Pixels {
  const context = emptyCanvas(image.width, image.height)
  context.filter = filter
  context.drawImage(canvasOf(image).canvas, 0, 0)
  return pixelsOf(context)
}

/** What the page's own filter makes of a clip's colour settings, for pixels. */
export function applySimpleColorGrade(image: Pixels, { settings }: { settings: string }): Pixels {
  if (!settings) return image
  let css: string[] = []
  let current = image
  const flush = () => {
    if (css.length) current = filtered(current, css.join(' '))
    css = []
  }
  for (const part of simpleColorGrade(JSON.parse(settings) as SimpleColor).parts) {
    if (part.kind === 'css') css.push(part.value)
    else {
      flush()
      current = applyColorPixelOps(copyPixels(current), part.ops)
    }
  }
  // Filters that follow the last pixel operations are still waiting here.
  flush()
  return current
}
