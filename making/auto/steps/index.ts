import type { AutoStep } from '../deps'
import { clips } from './clips'
import { commit } from './commit'
import { music } from './music'
import { plan } from './plan'
import { askMusic, askTextStyle, askTopic, askVoice } from './questions'
import { script } from './script'
import { setup } from './setup'
import { sounds } from './sounds'
import { speech } from './speech'
import { voices } from './voices'

/** An automatic film, from the order to the timeline. */
export const AUTO_STEPS: readonly AutoStep[] = [
  setup,
  askTopic,
  script,
  askVoice,
  voices,
  plan,
  speech,
  sounds,
  clips,
  askMusic,
  music,
  askTextStyle,
  commit,
]
