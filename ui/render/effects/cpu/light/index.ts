/*
 * Joins the light effects in one object, keyed by function name.
 */
import { applyDeflicker } from './deflicker'
import { applyLensFlare } from './flare'
import * as glows from './glows'
import * as halo from './halo'

export const lightEffects = { ...glows, ...halo, applyDeflicker, applyLensFlare }
