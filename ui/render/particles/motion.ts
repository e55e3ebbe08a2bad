/*
 * Works out where a particle is at a given age, starting from its launch and not from the picture
 * before. `fly` chooses between an exact formula and small steps, then folds the result back at
 * floor and walls. It changes the flight it is given and returns the same object, so callers must
 * pass a fresh one for each age.
 */
import type { ForceField, ParticleEmitter } from './settings'

export interface Flight {
  x: number
  y: number
  z: number
  /** Pixels a second. */
  vx: number
  vy: number
  vz: number
}

const STEPS_PER_SECOND = 60
/**
 * Nearer than this a field has no clear direction, and dividing by the length would blow up.
 */
const NO_DISTANCE = 0.001

function pushInto(force: { x: number; y: number }, { x, y }: Flight, field: ForceField) {
  const dx = field.x - x
  const dy = field.y - y
  const length = Math.hypot(dx, dy)
  if (length < NO_DISTANCE || length > field.radius) return
  const near = 1 - length / field.radius
  // Dividing by the length turns `dx` and `dy` into a pure direction. Halfway out, a linear field
  // pushes with 0.5 of its strength and a quadratic one with 0.25.
  const strength = (field.strength * (field.falloff === 'quadratic' ? near * near : near)) / length
  if (field.type === 'vortex') {
    // At right angles to the line towards the centre, so the particle is driven around it.
    force.x -= dy * strength
    force.y += dx * strength
  } else if (field.type === 'attract' || field.type === 'repel') {
    const side = field.type === 'attract' ? strength : -strength
    force.x += dx * side
    force.y += dy * side
  }
}

function flyInSteps(flight: Flight, emitter: ParticleEmitter, mass: number, age: number) {
  const steps = Math.ceil(age * STEPS_PER_SECOND)
  // An age of 0 makes this NaN, but then the loop has no steps and the flight stays as it was.
  const h = age / steps
  const kept = 1 - (emitter.airResistance / 100) * h
  const force = { x: 0, y: 0 }
  for (let step = 0; step < steps; step++) {
    force.x = emitter.windX
    force.y = emitter.windY
    for (const field of emitter.forceFields) pushInto(force, flight, field)
    // Speed changes before place, and each step uses the new speed. Swapping them would alter
    // every path.
    flight.vx = (flight.vx + (force.x / mass) * h) * kept
    flight.vy = (flight.vy + (emitter.gravity * mass + force.y / mass) * h) * kept
    flight.vz = (flight.vz + emitter.gravityZ * mass * h) * kept
    flight.x += flight.vx * h
    flight.y += flight.vy * h
    flight.z += flight.vz * h
  }
}

function flyFreely(flight: Flight, { windX, windY, gravity, gravityZ }: ParticleEmitter, age: number) {
  const fall = gravity + windY
  flight.x += flight.vx * age + (windX * age * age) / 2
  flight.y += flight.vy * age + (fall * age * age) / 2
  flight.z += flight.vz * age + (gravityZ * age * age) / 2
  flight.vx += windX * age
  flight.vy += fall * age
}

/** Where a particle is at an age, after it has bounced off the floor and the walls. */
export function fly(flight: Flight, emitter: ParticleEmitter, mass: number, age: number): Flight {
  // The formula holds only for a constant push without drag. Mass must be 1, because the steps
  // multiply gravity by it and divide wind by it.
  const isFree = !emitter.forceFields.length && emitter.airResistance <= 0 && mass === 1
  if (isFree) flyFreely(flight, emitter, age)
  else flyInSteps(flight, emitter, mass, age)
  const { floorY, wallBounds, bounceCoeff } = emitter
  if (floorY !== null && flight.y > floorY) {
    // With the floor at 500 and a bounce of 0.5, a particle at 520 ends at 490. The test against
    // null keeps a floor at 0 valid.
    flight.y = floorY - (flight.y - floorY) * bounceCoeff
    flight.vy = -Math.abs(flight.vy) * bounceCoeff
  }
  if (wallBounds && flight.x < wallBounds.left)
    flight.x = wallBounds.left + (wallBounds.left - flight.x) * bounceCoeff
  else if (wallBounds && flight.x > wallBounds.right)
    flight.x = wallBounds.right - (flight.x - wallBounds.right) * bounceCoeff
  return flight
}
