/*
 * Draws a lamp, its round and six-sided reflections and a flat streak on an empty canvas, then
 * lays that canvas over the picture. The lamp's place and the way from it to the middle set where
 * all the reflections go. Shapes add up on the canvas first, so the picture's own bytes are
 * changed only once, in the last loop, and in place. Its alpha stays as it was.
 */
import type { ParamsOf } from '@/common/effects'
import { type EffectCanvas, emptyCanvas, pixelsOf } from '../../canvas'
import { hexToRgb } from '../../colours'
import type { CpuFrame, Pixels } from '../../types'

const LENSES: Record<string, { elements: number; spread: number; falloff: number }> = {
  '50mm': { elements: 4, spread: 0.7, falloff: 1.5 },
  '105mm': { elements: 6, spread: 1, falloff: 1 },
  '300mm': { elements: 8, spread: 1.4, falloff: 0.6 },
}

/**
 * Brightness above 100 can push an alpha past 1, so it is capped here: 0.9 at a light of 2 would
 * be 1.8.
 */
const rgba = ([r, g, b]: readonly number[], alpha: number) => `rgb(${r} ${g} ${b} / ${Math.min(1, alpha)})`

type Stops = [at: number, colour: string][]

function withStops(gradient: CanvasGradient, stops: Stops) {
  for (const [at, colour] of stops) gradient.addColorStop(at, colour)
  return gradient
}

/**
 * The square's corners lie outside the circle and take the last stop's colour, so that stop has to
 * be fully clear or the square shows.
 */
function fillDisc(context: EffectCanvas, x: number, y: number, radius: number, stops: Stops) {
  context.fillStyle = withStops(context.createRadialGradient(x, y, 0, x, y, radius), stops)
  context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius)
}

function drawHexagon(context: EffectCanvas, x: number, y: number, radius: number) {
  context.beginPath()
  for (let k = 0; k < 6; k++) {
    const angle = ((60 * k - 30) * Math.PI) / 180
    context.lineTo(x + Math.cos(angle) * radius, y + Math.sin(angle) * radius)
  }
  context.closePath()
  context.fill()
  context.stroke()
}

/** A lamp that shines into the lens, with its reflections on the line through the picture's middle. */
export function applyLensFlare(image: Pixels, params: ParamsOf<'lensFlare'>, { random }: CpuFrame): Pixels {
  const light = params.brightness / 100
  if (light <= 0) return image
  const { width, height, data } = image
  // As large in every size of picture.
  const zoom = Math.min(width, height) / 540
  const x = (params.centerX / 100) * width
  const y = (params.centerY / 100) * height
  // Reflections sit at the lamp plus a multiple of this way: 0 is the lamp, 1 the middle, 2 the
  // point opposite. A lamp at 480 in a width of 1920 has its opposite at 1440.
  const wayX = width / 2 - x
  const wayY = height / 2 - y
  const colour = hexToRgb(params.flareColor)
  const [red, green, blue] = colour
  // Fades to the same colour without alpha, since a canvas gradient to transparent black would
  // darken on its way.
  const clear = rgba(colour, 0)
  const context = emptyCanvas(width, height)
  // Lights add up, wherever they overlap.
  context.globalCompositeOperation = 'lighter'

  fillDisc(context, x, y, Math.min(width, height) * 0.25 * light, [
    [0, rgba([255, 255, 255], 0.9 * light)],
    [0.15, rgba(colour, 0.6 * light)],
    [0.5, rgba(colour, 0.15 * light)],
    [1, clear],
  ])

  const { elements, spread, falloff } = LENSES[params.lensType] ?? LENSES['105mm']!
  const tints = [
    [255, green, blue],
    [red, 200, 100],
    [100, 180, 255],
  ]
  for (let k = 0; k < elements; k++) {
    const along = ((k + 1) / (elements + 1)) * spread * 2
    // Takes one random number per reflection, in order, so another call in between would change
    // the sizes of those that follow.
    const radius = (10 + random() * 20 + 8 * k) * light * zoom
    const alpha = ((0.3 - 0.03 * k) * light) / Math.max(1, falloff)
    const tint = tints[k % 3]!
    fillDisc(context, x + wayX * along, y + wayY * along, radius, [
      [0, rgba(tint, alpha)],
      [1, rgba(tint, 0)],
    ])
  }

  const hexagons = Math.round(params.hexagonCount)
  context.lineWidth = zoom
  for (let k = 0; k < hexagons; k++) {
    // Runs from 0.3 to 1.9 of the way. The divisor is at least 1, so a single hexagon sits at 0.3
    // instead of dividing by zero.
    const along = 0.3 + (k / Math.max(1, hexagons - 1)) * 1.6
    const alpha = Math.max(0.05, (0.2 - 0.015 * k) * light)
    context.fillStyle = rgba(colour, alpha)
    context.strokeStyle = rgba([255, 255, 255], alpha / 2)
    drawHexagon(context, x + wayX * along, y + wayY * along, (6 + 4 * k) * light * zoom)
  }

  const stretch = params.anamorphicStretch / 100
  if (stretch > 0) {
    // The streak is 0.3 of the width when barely stretched and the whole width at 100.
    const length = width * (0.3 + 0.7 * stretch)
    const thickness = (2 + 4 * stretch) * zoom
    const gradient = context.createLinearGradient(x - length / 2, 0, x + length / 2, 0)
    context.fillStyle = withStops(gradient, [
      [0, clear],
      [0.3, rgba(colour, 0.3 * light * stretch)],
      [0.5, rgba([255, 255, 255], 0.5 * light * stretch)],
      [0.7, rgba(colour, 0.3 * light * stretch)],
      [1, clear],
    ])
    context.fillRect(x - length / 2, y - thickness / 2, length, thickness)
  }

  const flare = pixelsOf(context).data
  for (let i = 0; i < data.length; i += 4) {
    const alpha = flare[i + 3]! / 255
    if (alpha === 0) continue
    // Screens the flare on, weighted by its alpha: 200 at half alpha counts as 100 and lifts a
    // byte of 100 to about 161. White is never passed.
    for (let c = i; c < i + 3; c++) data[c] = 255 - ((255 - data[c]!) * (255 - flare[c]! * alpha)) / 255
  }
  return image
}
