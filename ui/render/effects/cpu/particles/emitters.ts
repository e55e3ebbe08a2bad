import { clamp01 } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { addGlow, addLight, eachPixelAround, layColour } from '../../marks'
import type { EffectFrame, Pixels } from '../../types'

interface Births {
  /** Particles a second. */
  birthRate: number
  /** Seconds. */
  longevity: number
}

/**
 * Calls `visit` for each particle that lives at a time, with its age in seconds, how much of its life is over, and
 * random numbers of its own, so that it goes its way whatever becomes of the others.
 */
function eachParticle(
  { birthRate, longevity }: Births,
  time: number,
  seed: number,
  visit: (age: number, life: number, random: () => number) => void,
) {
  const oldest = Math.max(0, Math.ceil((time - longevity) * birthRate))
  for (let k = oldest; k <= time * birthRate; k++) {
    const age = time - k / birthRate
    visit(age, age / longevity, seededRandom(seed * 7919 + k))
  }
}

const between = (from: readonly number[], to: readonly number[], share: number) =>
  from.map((value, c) => value + (to[c]! - value) * share)

interface ParticleWorld extends Births {
  velocity: number
  gravity: number
  particleSize: number
  color: string
  deathColor: string
}

/** Sparks that fly to all sides and fall. */
export function applyParticleWorld(image: Pixels, params: ParticleWorld, frame: EffectFrame): Pixels {
  const { width, height, data } = image
  const [young, old] = [hexToRgb(params.color), hexToRgb(params.deathColor)]
  const gravity = params.gravity * frame.scale
  eachParticle(params, frame.time, 1, (age, life, random) => {
    const angle = random() * 2 * Math.PI
    const way = params.velocity * age
    const radius = params.particleSize * (1 - life)
    const light = between(young, old, life)
    const x = width / 2 + Math.cos(angle) * way
    const y = height / 2 - Math.sin(angle) * way + 1.5 * gravity * age * age
    eachPixelAround(image, x, y, radius + 0.5, (p, away) =>
      addLight(data, p * 4, light, clamp01(radius + 0.5 - away) * (1 - life)),
    )
  })
  return image
}

interface Fountain extends Births {
  velocity: number
  gravity: number
  direction: number
  spread: number
  particleSize: number
  opacity: number
  floor: boolean
  floorY: number
  color: string
  deathColor: string
}

/** Soft lights in a cone from the middle, which may lie down on a floor. */
export function applyCCParticleWorld(image: Pixels, params: Fountain, { time }: EffectFrame): Pixels {
  const { width, height, data } = image
  const [young, old] = [hexToRgb(params.color), hexToRgb(params.deathColor)]
  const floor = params.floor ? (params.floorY / 100) * height : Number.POSITIVE_INFINITY
  eachParticle(params, time, 42, (age, life, random) => {
    const angle = ((params.direction + (random() - 0.5) * 2 * params.spread) * Math.PI) / 180
    const way = params.velocity * (0.5 + random() * 0.5) * age
    const radius = params.particleSize * (1 - 0.5 * life)
    const strength = (params.opacity / 100) * (1 - life)
    const light = between(young, old, life)
    const x = width / 2 + Math.cos(angle) * way
    const y = Math.min(floor, height / 2 + Math.sin(angle) * way + 0.5 * params.gravity * age * age)
    eachPixelAround(image, x, y, radius, (p, away) =>
      addGlow(data, p * 4, light, (1 - away / radius) * strength),
    )
  })
  return image
}

interface ParticleSystems extends Births {
  producerX: number
  producerY: number
  producerRadius: number
  velocity: number
  /** 0 is up, 90 is right. */
  direction: number
  spread: number
  gravity: number
  resistance: number
  birthSize: number
  deathSize: number
  birthOpacity: number
  deathOpacity: number
  birthColor: string
  deathColor: string
  seed: number
}

/** Discs that change their size and colour while they fly, slowed by the air. */
export function applyCCParticleSystemsII(
  image: Pixels,
  params: ParticleSystems,
  { time }: EffectFrame,
): Pixels {
  const { width, height, data } = image
  const [young, old] = [hexToRgb(params.birthColor), hexToRgb(params.deathColor)]
  const drag = params.resistance / 100
  eachParticle(params, time, params.seed, (age, life, random) => {
    const place = random() * 2 * Math.PI
    const off = Math.sqrt(random()) * params.producerRadius
    const angle = ((params.direction - 90 + (random() - 0.5) * 2 * params.spread) * Math.PI) / 180
    // How long it would have flown without the air.
    const flown = drag > 0 ? (1 - Math.exp(-drag * age)) / drag : age
    const fallen = drag > 0 ? (age - flown) / drag : (age * age) / 2
    const x = params.producerX * width + Math.cos(place) * off + Math.cos(angle) * params.velocity * flown
    const y =
      params.producerY * height +
      Math.sin(place) * off +
      Math.sin(angle) * params.velocity * flown +
      params.gravity * fallen
    const radius = params.birthSize + (params.deathSize - params.birthSize) * life
    const opacity = (params.birthOpacity + (params.deathOpacity - params.birthOpacity) * life) / 100
    const colour = between(young, old, life)
    eachPixelAround(image, x, y, radius + 0.5, (p, away) =>
      layColour(data, p * 4, colour, clamp01(radius + 0.5 - away) * opacity),
    )
  })
  return image
}
