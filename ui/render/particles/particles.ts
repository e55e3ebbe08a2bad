/*
 * Works out the particles that are alive at a given time without keeping anything between calls.
 * `particlesAt` finds which births can still be alive, gives each an id made of the seed and its
 * number, and has `particleAt` derive start, flight and looks from that id and the age. What seems
 * random comes from `chance`, so the same settings and time lead to the same picture. Sub-emitters
 * go through `particlesAt` again, with a clock that starts near the end of their parent's life.
 */
import { mixColours } from '@/common/graphics'
import { type Flight, fly } from './motion'
import { type ColorStop, completeEmitter, type ParticleEmitter } from './settings'

export interface Particle {
  /** Pixels from the emitter. */
  x: number
  y: number
  z: number
  size: number
  /** 0 to 1. */
  opacity: number
  color: string
  /** Degrees. */
  rotation: number
  shape: string
}

/** A number in [0, 1) that belongs to a particle and to what it decides. */
function chance(particle: number, slot: number): number {
  // Slot and particle are added, so slot 1 of particle 7 is slot 0 of particle 8; ids must lie
  // further apart than there are slots. Slots 0 to 9 are taken, and a choice that shares one would
  // change in step with the other.
  const value = Math.sin((particle + slot) * 12.9898 + 78.233) * 43758.5453
  return value - Math.floor(value)
}

const radians = Math.PI / 180

function launch(emitter: ParticleEmitter, id: number): Flight {
  const direction = (emitter.direction + (chance(id, 0) - 0.5) * emitter.spread) * radians
  const pace = 1 + (chance(id, 1) - 0.5) * 2 * emitter.speedVariation
  // The sign decides between away and near, the amount scales the speed between half and all of
  // `speedZ`, so no particle stays almost still in depth.
  const depth = (chance(id, 7) - 0.5) * 2
  const across = chance(id, 2)
  const down = chance(id, 3)
  const start = { x: 0, y: 0 }
  if (emitter.emitterType === 'circle') {
    // `emitterWidth` is the diameter here. The distance from the middle is spread evenly, so the
    // places are denser near the middle.
    start.x = (Math.cos(across * 2 * Math.PI) * down * emitter.emitterWidth) / 2
    start.y = (Math.sin(across * 2 * Math.PI) * down * emitter.emitterWidth) / 2
  } else if (emitter.emitterType === 'line' || emitter.emitterType === 'box') {
    start.x = (across - 0.5) * emitter.emitterWidth
    if (emitter.emitterType === 'box') start.y = (down - 0.5) * emitter.emitterHeight
  }
  return {
    ...start,
    z: (chance(id, 8) - 0.5) * emitter.emitterDepth,
    vx: Math.cos(direction) * emitter.speed * pace,
    vy: Math.sin(direction) * emitter.speed * pace,
    vz: emitter.speedZ * pace * (0.5 + 0.5 * Math.abs(depth)) * (depth < 0 ? -1 : 1),
  }
}

function colorAt(stops: readonly ColorStop[], life: number): string {
  // Stops must be in rising order of `t`. The stop before the one that is found lies below `life`,
  // so the division below is never by 0; outside the stops the nearest end colour holds.
  const next = stops.findIndex(({ t }) => t >= life)
  if (next === -1) return stops.at(-1)!.color
  if (next === 0) return stops[0]!.color
  const from = stops[next - 1]!
  const to = stops[next]!
  return mixColours(from.color, to.color, (life - from.t) / (to.t - from.t))
}

function colorOf({ layerMapColors, colorStops, colors }: ParticleEmitter, id: number, life: number): string {
  const pick = (list: readonly string[]) => list[Math.floor(chance(id, 5) * list.length)]
  // Layer colours win over stops, and a single stop is ignored in favour of `colors`. An empty
  // `colors` gives white.
  if (layerMapColors.length) return pick(layerMapColors)!
  if (colorStops.length > 1) return colorAt(colorStops, life)
  return pick(colors) ?? '#ffffff'
}

const SIZES: Readonly<Record<string, (life: number) => number>> = {
  none: () => 1,
  shrink: (life) => 1 - life,
  grow: (life) => life,
  pulse: (life) => Math.sin(life * Math.PI),
}

/**
 * An unknown name falls back to `fadeOut`, while `??` keeps a size of 0, as at the birth of a
 * growing particle.
 */
const sizeAt = ({ sizeOverLife, fadeOut }: ParticleEmitter, life: number) =>
  (sizeOverLife && SIZES[sizeOverLife]?.(life)) ?? (fadeOut ? 1 - 0.5 * life : 1)

function opacityAt({ opacity, opacityEnd, fadeOut }: ParticleEmitter, life: number): number {
  // An end of 0 counts too, so the test is for null. It replaces `fadeOut`: from 100 to 50 percent
  // gives 0.75 at half the life.
  if (opacityEnd !== null) return (opacity + (opacityEnd - opacity) * life) / 100
  return (opacity / 100) * (fadeOut ? 1 - life : 1)
}

function particleAt(emitter: ParticleEmitter, id: number, age: number): Particle {
  const life = age / emitter.lifetime
  const mass = emitter.mass * (1 + (chance(id, 9) - 0.5) * 2 * emitter.massVariation)
  const { x, y, z, vx, vy } = fly(launch(emitter, id), emitter, mass, age)
  // Grows from 0 with age, so particles still start where they were launched.
  const wobble = emitter.turbulence * life
  return {
    x: x + Math.sin(3 * age + id) * wobble,
    y: y + Math.cos(2.5 * age + 1.3 * id) * wobble,
    z,
    size:
      emitter.size *
      Math.max(0.1, 1 + (chance(id, 4) - 0.5) * 2 * emitter.sizeVariation) *
      sizeAt(emitter, life),
    opacity: opacityAt(emitter, life),
    color: colorOf(emitter, id, life),
    rotation: emitter.velocityAlign ? Math.atan2(vy, vx) / radians : chance(id, 6) * 360,
    shape: emitter.shape,
  }
}

/** From this share of its life on, a particle sends out its own. */
const BURST = 0.95

/** Far more than can be set by hand; a file may ask for more than can ever be drawn. */
const MOST_ALIVE = 20_000
/**
 * Also keeps the loop finite: past 2 ** 53, adding 1 to `k` may no longer change it.
 */
const MOST_A_SECOND = 1e6

/** All particles at a time in seconds, from that time alone: any frame can be drawn on its own. */
export function particlesAt(emitter: ParticleEmitter, time: number): Particle[] {
  const { lifetime, seed, subEmitters } = emitter
  const count = Math.min(emitter.count, MOST_A_SECOND)
  // Written as a negation so that NaN gives an empty list as well.
  if (!(time > 0 && count > 0 && lifetime > 0)) return []
  const children = subEmitters && completeEmitter(subEmitters)
  const particles: Particle[] = []
  const born = Math.floor(time * count)
  // One earlier than needed, as rounding may have it.
  const first = Math.max(0, Math.ceil((time - lifetime) * count) - 1, born - MOST_ALIVE)
  for (let k = first; k < born; k++) {
    const age = time - k / count
    if (age > lifetime) continue
    const id = seed + k * 7919
    const particle = particleAt(emitter, id, age)
    // A particle too faint or small to see is left out, but the lines below still run for it, so
    // its children appear.
    if (particle.opacity > 0.01 && particle.size > 0.1) particles.push(particle)
    const since = age - BURST * lifetime
    if (!children || since <= 0 || since >= children.lifetime) continue
    for (const child of particlesAt({ ...children, seed: id + 10_000 }, since))
      particles.push({
        ...child,
        x: particle.x + child.x,
        y: particle.y + child.y,
        z: particle.z + child.z,
      })
  }
  // Greater depths are further away and come first, so that nearer particles are painted over
  // them.
  return emitter.depthSort ? particles.sort((a, b) => b.z - a.z) : particles
}
