/*
 * Paints the particles of one kind, as they stand at a given time, on a single canvas. particlesAt
 * supplies them for that time, and place sets each one down: a box as a filled rectangle, a soft
 * shape as a stretched copy of a sprite. Painted owns the canvas and calls the paint function
 * after each render. Only the sprites are kept here between frames.
 */
import { Lru } from '@/common/basics'
import { Painted } from './Painted'
import {
  type Particle,
  type ParticleKind,
  type ParticleOptions,
  particleKind,
  particlesAt,
  ROUND,
} from './particles'

/**
 * Pixels along each side of a sprite. drawImage stretches it to the particle's size, so one sprite
 * serves all sizes of a colour.
 */
const SPRITE = 64
const sprites = new Lru<HTMLCanvasElement>(60)

/** How opaque a soft particle is from its middle outwards. */
const FALLOFF: Record<Exclude<ParticleKind['shape'], 'box'>, readonly [at: number, alpha: number][]> = {
  dot: [
    [0, 1],
    [0.4, 0.95],
    [0.55, 0.35],
    [1, 0],
  ],
  cloud: [
    [0, 1],
    [0.5, 0.6],
    [1, 0],
  ],
  beam: [
    [0, 1],
    [1, 0],
  ],
}

/** Pixels of the film that one drawn pixel covers: soft light needs few. */
const COARSENESS: Record<ParticleKind['shape'], number> = { box: 1, dot: 2, beam: 2, cloud: 6 }

const withAlpha = (color: string, alpha: number) =>
  `color-mix(in srgb, ${color} ${alpha * 100}%, transparent)`

function drawSprite(shape: Exclude<ParticleKind['shape'], 'box'>, color: string): HTMLCanvasElement {
  const sprite = document.createElement('canvas')
  sprite.width = SPRITE
  sprite.height = SPRITE
  const context = sprite.getContext('2d')!
  const half = SPRITE / 2
  if (shape === 'beam') {
    const across = context.createLinearGradient(0, 0, SPRITE, 0)
    for (const [at, alpha] of FALLOFF.beam) {
      // The falloff is given from the middle outwards, so each stop is set on both sides: 0 puts
      // both at 0.5, and 1 puts them at 0 and 1.
      across.addColorStop(0.5 - at / 2, withAlpha(color, alpha))
      across.addColorStop(0.5 + at / 2, withAlpha(color, alpha))
    }
    context.fillStyle = across
  } else {
    const around = context.createRadialGradient(half, half, 0, half, half, half)
    for (const [at, alpha] of FALLOFF[shape]) around.addColorStop(at, withAlpha(color, alpha))
    context.fillStyle = around
  }
  context.fillRect(0, 0, SPRITE, SPRITE)
  return sprite
}

/** One particle of a colour, drawn once and then only placed. */
const spriteOf = (shape: Exclude<ParticleKind['shape'], 'box'>, color: string) =>
  sprites.get(`${shape} ${color}`, () => drawSprite(shape, color))

/** A large particle is still leaving on one side when it comes in on the other. */
const placesOf = (place: number, round: number, reach: number) =>
  [place, place - round, place + round].filter((at) => at + reach > 0 && at - reach < 1)

/**
 * Positions are shares of the canvas, but sizes are thousandths of its height, so coarseness
 * doesn't change how large a particle looks. With w 100 on a canvas 540 high, a box is 54 pixels
 * wide and a dot's sprite 108.
 */
function place(context: CanvasRenderingContext2D, particle: Particle, kind: ParticleKind) {
  const { width, height } = context.canvas
  const unit = height / 1000
  // A soft particle's light reaches beyond its size.
  const reach = kind.shape === 'dot' ? 2 : 1
  const [w, h] = [particle.w * unit * reach, particle.h * unit * reach]
  context.globalAlpha = particle.alpha * kind.alpha
  // Half the diagonal is the furthest that a particle reaches at any rotation, so none is dropped
  // while a corner still shows.
  const radius = Math.hypot(w, h) / 2
  for (const x of placesOf(particle.x, ROUND.x, radius / width))
    for (const y of kind.vy ? placesOf(particle.y, ROUND.y, radius / height) : [particle.y]) {
      // Replaces the matrix of the particle before, so that shifts and rotations don't add up.
      context.setTransform(1, 0, 0, 1, x * width, y * height)
      context.rotate((particle.rotation * Math.PI) / 180)
      if (kind.shape === 'box') {
        context.fillStyle = particle.color
        context.fillRect(-w / 2, -h / 2, w, h)
      } else context.drawImage(spriteOf(kind.shape, particle.color), -w / 2, -h / 2, w, h)
    }
}

interface ParticleFieldProps extends ParticleOptions {
  kind: string
  time: number
  frame: { width: number; height: number }
}

export function ParticleField({ kind: name, time, frame, amount, speed, size, color }: ParticleFieldProps) {
  const kind = particleKind(name)
  const paint = (context: CanvasRenderingContext2D) => {
    context.globalCompositeOperation = kind.blend === 'screen' ? 'lighter' : 'source-over'
    for (const particle of particlesAt(name, time, { amount, speed, size, color }))
      place(context, particle, kind)
  }
  // Kinds wider than 100 are drawn as coarsely as clouds, whatever their shape. The kind's own
  // width decides, not the size option.
  const coarseness = kind.w > 100 ? COARSENESS.cloud : COARSENESS[kind.shape]
  return <Painted {...{ frame, coarseness, paint }} />
}
