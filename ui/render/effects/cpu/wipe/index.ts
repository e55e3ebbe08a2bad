/*
 * Joins wipes and time effects; cards get premultiplied colours for their sampling.
 */
import { onPremultiplied } from '../../alpha'
import { applyCardWipe } from './cards'
import * as time from './time'
import * as wipes from './wipes'

export const wipeEffects = { ...wipes, ...time, applyCardWipe: onPremultiplied(applyCardWipe) }
