import { clamp, numberOr } from '@/common/basics'
import type { ClipProps } from '@/common/project'
import { hexToRgba, textShadowOffset } from '@/common/text'
import { darkened, splitAlpha } from './colours'

const two = (value: number) => Number(value.toFixed(2))

function dropShadow(props: ClipProps): [x: number, y: number, blur: number, colour: string] | null {
  if (!props.shadowEnabled) return null
  const [x, y] = textShadowOffset(props)
  const colour = hexToRgba(
    String(props.shadowColor || '#000000'),
    two(numberOr(props.shadowOpacity, 50) / 100),
  )
  return [x, y, numberOr(props.shadowBlur), colour]
}

const glowColour = ({ glowColor }: ClipProps, alpha: number) =>
  hexToRgba(String(glowColor || '#5ea2ff'), two(alpha))

/** A glow that reaches as far as somebody wants. */
export function wideGlow(props: ClipProps) {
  const blur = Math.round(numberOr(props.glowRadius))
  if (!props.glowEnabled || blur <= 0) return null
  const [colour, strength] = splitAlpha(glowColour(props, numberOr(props.glowIntensity, 50) / 100))
  return { blur, colour, strength, layers: Math.max(1, Math.round(numberOr(props.glowLayers, 1))) }
}

function glow(props: ClipProps): string[] {
  if (!props.glowEnabled || wideGlow(props)) return []
  const strength = numberOr(props.glowIntensity, 50) / 100
  const light = (blur: number, alpha: number) => `0 0 ${Math.round(blur)}px ${glowColour(props, alpha)}`
  return [
    light(10 * strength, 0.9 * strength),
    light(25 * strength, 0.6 * strength),
    light(45 * strength, 0.3 * strength),
  ]
}

/** The sides of letters with depth, the nearest first. */
function extrusion(props: ClipProps): string[] {
  const depth = Math.floor(numberOr(props.extrusionDepth))
  if (!(depth > 0)) return []
  const material = String(props.materialColor || '#333333')
  const steps = Array.from({ length: depth }, (_, i) => {
    const step = i + 1
    return `${two(0.7 * step)}px ${step}px 0 ${darkened(material, 1 - (0.4 * step) / depth)}`
  })
  const bevel = numberOr(props.bevelDepth)
  if (!(bevel > 0)) return steps
  const edge = (way: number, colour: string) => `${way}px ${way}px ${bevel}px ${colour}`
  return [...steps, edge(-bevel, 'rgba(255,255,255,0.3)'), edge(bevel, 'rgba(0,0,0,0.4)')]
}

/** A text shadow, or a list of them, of glyphs that are turned: it falls where it would if they weren't. */
export function fallingAsBefore(shadows: string, degrees: number): string {
  const angle = (-degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return shadows.replace(/(^|,\s*)(-?[\d.]+)(?:px)? (-?[\d.]+)(?:px)? /g, (_, before, x, y) => {
    return `${before}${two(x * cos - y * sin)}px ${two(x * sin + y * cos)}px `
  })
}

/** Text shadows, and what an outlined text throws as a whole: they would vanish behind a wide outline. */
export function textShadows(props: ClipProps, ofEffect: unknown, hasOutline: boolean) {
  const drop = dropShadow(props)
  const shadows = [...(ofEffect ? [String(ofEffect)] : []), ...glow(props), ...extrusion(props)]
  if (!drop) return { shadows, thrown: null }
  const [x, y, blur, colour] = drop
  if (hasOutline) return { shadows, thrown: `drop-shadow(${x}px ${y}px ${blur / 2}px ${colour})` }
  return { shadows: [`${x}px ${y}px ${blur}px ${colour}`, ...shadows], thrown: null }
}

const LIGHT = /^0 0 ([\d.]+)px (.+)$/
const LIGHTS = 8

/** Text shadows under an outline: light that lies evenly behind the letters shines from its edge, and not unseen. */
export function shiningAround(shadows: readonly string[], width: number): string[] {
  const all = shadows.flatMap((shadow) => shadow.split(/, (?=-?[\d.]+(?:px)? )/))
  const lights = all.flatMap((shadow) => {
    const [, blur, colour] = LIGHT.exec(shadow) ?? []
    if (!colour) return []
    const [solid, alpha] = splitAlpha(colour)
    // Of wide light all copies lie on each other, of narrow light only neighbours.
    const share = (1 + (3 * width) / (width + Number(blur))) / LIGHTS
    const faint = `color-mix(in srgb, ${solid} ${Math.min(100, Math.round(100 * alpha * share))}%, transparent)`
    return Array.from({ length: LIGHTS }, (_, k) => {
      const angle = (2 * Math.PI * k) / LIGHTS
      return `${two(width * Math.cos(angle))}px ${two(width * Math.sin(angle))}px ${blur}px ${faint}`
    })
  })
  // It would hide the sides of letters with depth.
  return [...all.filter((shadow) => !LIGHT.test(shadow)), ...lights]
}

/** Pixels between neighbouring copies; wider, and sharp corners get teeth. */
const CLOSE = 0.9
const MOST_COPIES = 96
const INNER_COPIES = 16

/**
 * A ring of hard shadows as an outline: its corners are round and it leaves the glyphs as they are, which a
 * stroke of the page's text does not.
 */
export function outlineRing(width: number, colour: string, fontSize: number): string[] {
  if (!(width > 0)) return []
  const ring: string[] = []
  // Between the glyph and a far copy of it there would be a gap behind thin strokes.
  const rings = Math.max(1, Math.ceil(width / Math.max(1, fontSize * 0.08)))
  for (let i = rings; i > 0; i--) {
    const radius = (width * i) / rings
    const wanted = Math.ceil((2 * Math.PI * radius) / CLOSE)
    const count = i === rings ? clamp(wanted, INNER_COPIES, MOST_COPIES) : INNER_COPIES
    for (let k = 0; k < count; k++) {
      const angle = (2 * Math.PI * k) / count
      ring.push(`${two(radius * Math.cos(angle))}px ${two(radius * Math.sin(angle))}px 0 ${colour}`)
    }
  }
  return ring
}
