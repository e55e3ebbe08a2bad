/*
 * Gathers the effects into one table. The two wrapped entries stand after the spreads, so they
 * replace the plain ones.
 */
import { onPremultiplied } from '../../alpha'
import { applyLightning } from './lightning'
import * as shapes from './shapes'
import * as water from './water'
import * as weather from './weather'

export const simulationEffects = {
  applyLightning,
  ...shapes,
  ...water,
  ...weather,
  applyDrizzle: onPremultiplied(water.applyDrizzle),
  applyWaveWorld: onPremultiplied(water.applyWaveWorld),
}
