import type { AutoStep } from '../deps'
import { clips } from './clips'
import { commit } from './commit'
import { music } from './music'
import { plan } from './plan'
import { script } from './script'
import { setup } from './setup'
import { sounds } from './sounds'

/** An automatic film, from the order to the timeline. */
export const AUTO_STEPS: readonly AutoStep[] = [setup, script, plan, sounds, clips, music, commit]
