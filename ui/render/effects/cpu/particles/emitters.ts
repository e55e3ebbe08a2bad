/*
 * Draws three kinds of particles straight into the picture. No particle is stored: each frame
 * works out anew, from the time alone, which ones are alive and where they have got to, so frames
 * can be drawn in any order. eachParticle finds the living ones and hands each its own random
 * numbers; the effects turn these into a path, a size and a colour. Settings are mostly read at
 * the moment of birth, so a later change doesn't bend the path of what already flies.
 */
import { clamp01 } from '@/common/basics'
import type { ParamsOf } from '@/common/effects'
import { seededRandom } from '@/common/random'
import { eachBirth } from '../../births'
import { hexToRgb } from '../../colours'
import { addGlow, eachPixelAround, layColour } from '../../marks'
import { seenAt } from '../../ownPicture'
import type { EffectIn } from '../../types'

interface LivingParticle {
  /** When it was born; how it started depends on what was set then. */
  born: number
  age: number
  /**
   * The share of its life that is over, below 1 for each particle visited; colours and sizes fade
   * along it.
   */
  life: number
  /** Numbers of its own, so that it goes its way whatever becomes of the others. */
  random(): number
}

function eachParticle(
  { birthRate, longevity }: Pick<ParamsOf<'particleWorld'>, 'birthRate' | 'longevity'>,
  time: number,
  seed: number,
  visit: (particle: LivingParticle) => void,
) {
  // Looks back as far as the longest life, so that no living particle is missed, then drops those
  // whose own life is over. A life of zero gives infinity or NaN, neither of which is below 1, so
  // it is dropped too.
  eachBirth(birthRate, longevity.most, time, (number, born) => {
    const age = time - born
    const life = age / longevity.at(born)
    if (life < 1) visit({ born, age, life, random: seededRandom(seed * 7919 + number) })
  })
}

const between = (from: readonly number[], to: readonly number[], share: number) =>
  from.map((value, c) => value + (to[c]! - value) * share)

/** Sparks that fly to all sides and fall. */
export const applyParticleWorld: EffectIn<'particleWorld'> = (image, params, frame) => {
  const { time, scale } = frame
  const middle = seenAt(image, frame)
  const [young, old] = [hexToRgb(params.color), hexToRgb(params.deathColor)]
  // The random numbers come in a fixed sequence for each particle. In all three effects, swapping
  // or adding calls would send every particle another way.
  eachParticle(params, time, 1, ({ born, age, life, random }) => {
    const angle = random() * 2 * Math.PI
    const way = params.velocity.at(born) * age
    const radius = params.particleSize * (1 - life)
    const light = between(young, old, life)
    const x = middle.x + Math.cos(angle) * way
    const y = middle.y - Math.sin(angle) * way + 3 * params.gravity.fall(born, time) * scale
    // A spark as bright as white has a halo in its colour.
    eachPixelAround(image, x, y, 3 * radius + 0.5, (p, away) => {
      // With a radius of 4 the core is full up to 1.5 pixels and gone at 2.5, while the halo
      // reaches 12.5. The added 0.5 keeps the halo's divisor above zero when a spark has shrunk to
      // nothing.
      const core = clamp01(radius / 2 + 0.5 - away)
      const halo = clamp01(1 - away / (3 * radius + 0.5)) ** 2
      addGlow(image.data, p * 4, light, (core + halo) * (1 - life))
    })
  })
  return image
}

/** Soft lights in a cone from the middle, which may lie down on a floor. */
export const applyCCParticleWorld: EffectIn<'cc-particle-world'> = (image, params, frame) => {
  const { height, data } = image
  const { time } = frame
  const middle = seenAt(image, frame)
  const [young, old] = [hexToRgb(params.color), hexToRgb(params.deathColor)]
  // Without a floor the limit is infinite, so the minimum below leaves the height alone. With one,
  // a particle stays at that height but still moves sideways.
  const floor = params.floor ? (params.floorY / 100) * height : Number.POSITIVE_INFINITY
  eachParticle(params, time, 42, ({ born, age, life, random }) => {
    // Turns by up to the spread to either side, so the cone is twice as wide as the setting.
    const turned = (random() - 0.5) * 2 * params.spread.at(born)
    const angle = ((params.direction.at(born) + turned) * Math.PI) / 180
    const way = params.velocity.at(born) * (0.5 + random() * 0.5) * age
    const radius = params.particleSize * (1 - 0.5 * life)
    const strength = (params.opacity / 100) * (1 - life)
    const light = between(young, old, life)
    const x = middle.x + Math.cos(angle) * way
    const y = Math.min(floor, middle.y + Math.sin(angle) * way + params.gravity.fall(born, time))
    eachPixelAround(image, x, y, radius, (p, away) =>
      addGlow(data, p * 4, light, (1 - away / radius) * strength),
    )
  })
  return image
}

/** Discs that change their size and colour while they fly, slowed by the air. */
export const applyCCParticleSystemsII: EffectIn<'particle-systems'> = (image, params, { time }) => {
  const { width, height, data } = image
  const [young, old] = [hexToRgb(params.birthColor), hexToRgb(params.deathColor)]
  eachParticle(params, time, params.seed, ({ born, age, life, random }) => {
    const place = random() * 2 * Math.PI
    // The root spreads births evenly over the disc: a quarter of them fall within half the radius,
    // which is a quarter of the area. Without it they would crowd in the middle.
    const off = Math.sqrt(random()) * params.producerRadius.at(born)
    const turned = (random() - 0.5) * 2 * params.spread.at(born)
    // Taking off 90 makes a direction of 0 point up, as y grows downwards.
    const angle = ((params.direction.at(born) - 90 + turned) * Math.PI) / 180
    const velocity = params.velocity.at(born)
    const drag = params.resistance.at(born) / 100
    // How long it would have flown without the air.
    const flown = drag > 0 ? (1 - Math.exp(-drag * age)) / drag : age
    // The share of a free fall that is left under drag, for a steady pull: a drag of 1 after an
    // age of 1 gives a flown of 0.63 and keeps 0.74. At an age of 0 it would be 0 / 0, hence the
    // 1.
    const kept = drag > 0 && age > 0 ? (2 * (age - flown)) / (drag * age * age) : 1
    const fallen = params.gravity.fall(born, time) * kept
    // The producer's place is a share of the width and height, not a percentage, while the offsets
    // are added in pixels.
    const x = params.producerX.at(born) * width + Math.cos(place) * off + Math.cos(angle) * velocity * flown
    const y =
      params.producerY.at(born) * height + Math.sin(place) * off + Math.sin(angle) * velocity * flown + fallen
    const radius = params.birthSize + (params.deathSize - params.birthSize) * life
    const opacity = (params.birthOpacity + (params.deathOpacity - params.birthOpacity) * life) / 100
    const colour = between(young, old, life)
    // The disc's edge fades over one pixel, from half a pixel inside the radius to half a pixel
    // outside.
    eachPixelAround(image, x, y, radius + 0.5, (p, away) =>
      layColour(data, p * 4, colour, clamp01(radius + 0.5 - away) * opacity),
    )
  })
  return image
}
