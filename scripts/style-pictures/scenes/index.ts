/*
 * Joins the groups of scenes into one map; of two equal names, the later group's wins.
 */
import type { Scene } from '../types'
import { NATURE } from './nature'
import { PEOPLE } from './people'
import { PLACES } from './places'
import { THINGS } from './things'
import { TOYS } from './toys'

export const STYLE_SCENES: Readonly<Record<string, Scene>> = {
  ...PEOPLE,
  ...NATURE,
  ...PLACES,
  ...THINGS,
  ...TOYS,
}
