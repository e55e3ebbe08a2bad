/*
 * Checks the particle code through `ParticleSystem` and `emitterSettings`, mostly by asking for
 * the particles at a given second and comparing counts, places or looks with values that can be
 * worked out by hand. `SINGLE` at time 1 gives one particle that is exactly at the end of its
 * life, which keeps the sums short. The drawing test hands in a context that records calls in
 * place of a real canvas.
 */
import { describe, expect, it } from 'vitest'
import { type DrawnEmitter, emitterSettings, ParticleSystem } from '.'
import type { ParticleEmitter } from './settings'

/** One particle at a time that flies straight. */
const SINGLE = { count: 1, lifetime: 1, spread: 0, fadeOut: false }

const particles = (settings: Partial<ParticleEmitter>, time: number) =>
  new ParticleSystem(settings).getParticlesAtTime(time)

describe('particles', () => {
  it('are those of the time that is asked for, in any order', () => {
    const system = new ParticleSystem({ forceFields: [], airResistance: 20 })
    const first = system.getParticlesAtTime(3)
    // With 20 births a second and a life of 2 s, 40 particles are at most 2 s old; the oldest has
    // just faded to 0 and is left out.
    expect(first).toHaveLength(39)
    system.getParticlesAtTime(50)
    expect(system.getParticlesAtTime(3)).toEqual(first)
  })

  it.each([
    [0, 0],
    [-1, 0],
    [0.05, 1],
    [3600, 40],
  ])('at %f s are %i', (time, count) => {
    expect(particles({ fadeOut: false }, time)).toHaveLength(count)
  })

  it('are no more than can be drawn', () => {
    expect(particles({ count: 1e16, fadeOut: false }, 2)).toHaveLength(20_000)
  })

  it.each<[string, Partial<ParticleEmitter>, [x: number, y: number]]>([
    ['to the right', { direction: 0 }, [1, 0]],
    ['up without a direction', {}, [0, -1]],
    ['down', { direction: 90 }, [0, 1]],
  ])('fly %s', (_, settings, [x, y]) => {
    const [particle] = particles({ ...SINGLE, ...settings }, 1)
    const way = Math.hypot(particle!.x, particle!.y)
    // Speeds differ by up to 30 percent from 100, so the way after 1 s is at least 70.
    expect(way).toBeGreaterThan(69)
    expect(particle!.x / way).toBeCloseTo(x)
    expect(particle!.y / way).toBeCloseTo(y)
  })

  it('bounce off the floor', () => {
    const fall = { ...SINGLE, speed: 0, gravity: 260 }
    expect(particles(fall, 1)[0]!.y).toBeCloseTo(130)
    // A free fall ends at 260 / 2 = 130, which is 30 past the floor; half of that goes back up,
    // 100 - 15 = 85.
    expect(particles({ ...fall, floorY: 100, bounceCoeff: 0.5 }, 1)[0]!.y).toBeCloseTo(85)
  })

  it('fly in small steps as they do at once', () => {
    const at = (mass: number) => particles({ ...SINGLE, gravity: 50, windX: 30, mass }, 1)[0]!
    // With 0 digits, `toBeCloseTo` lets the two differ by less than half a pixel.
    expect(at(1.00001).x).toBeCloseTo(at(1).x, 0)
    expect(at(1.00001).y).toBeCloseTo(at(1).y, 0)
  })

  it.each([
    ['attract', 1, 0],
    ['repel', -1, 0],
    ['vortex', 0, 1],
  ])('feel a field that makes them %s', (type, x, y) => {
    const field = { x: 100, y: 0, radius: 200, strength: 50, type }
    const [particle] = particles({ ...SINGLE, speed: 0, forceFields: [field] }, 1)
    expect(Math.sign(Math.round(particle!.x))).toBe(x)
    expect(Math.sign(Math.round(particle!.y))).toBe(y)
  })

  it('mix their colours over their life', () => {
    const colorStops = [
      { t: 0, color: '#000000' },
      { t: 1, color: '#ff8000' },
    ]
    // Two a second are needed, as with one a second none is born yet at 0.5 s.
    expect(particles({ ...SINGLE, count: 2, colorStops }, 0.5)[0]!.color).toBe('#804000')
  })

  it('burst at their end where they are', () => {
    const subEmitters = { count: 1000, speed: 0 }
    const settings = { ...SINGLE, subEmitters }
    // The burst starts at 95 percent of the life, here at 1.14 s, so at 1.1 s the parent is still
    // alone.
    expect(particles({ ...settings, lifetime: 1.2 }, 1.1)).toHaveLength(1)
    const [parent, ...children] = particles(settings, 1)
    // The children have had 0.05 s at 1000 a second, about 50 births; the limit leaves some room.
    expect(children.length).toBeGreaterThan(40)
    expect(children[0]).toMatchObject({ x: parent!.x, y: parent!.y })
  })

  it('are drawn smaller and nearer to the middle the further they are away', () => {
    const calls: unknown[][] = []
    const note =
      (name: string) =>
      (...values: number[]) =>
        void calls.push([name, ...values.map(Math.round)])
    const context = {
      globalAlpha: 1,
      save() {},
      restore() {},
      rotate() {},
      beginPath() {},
      closePath() {},
      fill() {},
    }
    const system = new ParticleSystem({ ...SINGLE, speed: 0, gravityZ: 1000, size: 40, sizeVariation: 0 })
    const drawing = {
      ...context,
      translate: note('at'),
      arc: note('arc'),
    } as unknown as CanvasRenderingContext2D
    system.renderToCanvas(drawing, 1, 100, 0, { focalLength: 500, centerX: 0, centerY: 0 })
    // After 1 s the depth is 1000 / 2 = 500, so the zoom is 500 / (500 + 500) = 0.5: the origin
    // moves from 100 to 50 and the radius from 20 to 10.
    expect(calls.map((call) => call.slice(0, 4))).toEqual([
      ['at', 50, 0],
      ['arc', 0, 0, 10],
    ])
  })

  it('follow the emitter that people have set', () => {
    const at = (settings: Partial<DrawnEmitter>, time: number) =>
      particles(emitterSettings({ rate: 1, lifetime: 2, spread: 0, gravity: 0, ...settings }), time)[0]!
    const still = { speedVariance: 0, sizeVariance: 0 }
    expect(at({ ...still, direction: 0, speed: 50, size: 8 }, 1)).toMatchObject({
      x: 50,
      size: 8,
      color: '#ffb380',
      opacity: 0.5,
    })
    expect(at({ ...still, speed: 0, sizeOverLife: 'shrink', opacityEnd: 100, size: 8 }, 1)).toMatchObject({
      x: 0,
      size: 4,
      opacity: 1,
    })
    expect(emitterSettings({ count: 5 })).toEqual({ count: 5 })
  })
})
