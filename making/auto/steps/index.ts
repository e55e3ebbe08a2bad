import type { AutoStep } from '../deps'
import { cast } from './cast'
import { chronicle } from './chronicle'
import { clips } from './clips'
import { commit } from './commit'
import { complete } from './complete'
import { finish } from './finish'
import { music } from './music'
import { plan } from './plan'
import { askMusic, askTextStyle, askTopic, askVoice, findQuestions } from './questions'
import { reviewScript, reviewSheets } from './reviews'
import { rooms } from './rooms'
import { script } from './script'
import { series } from './series'
import { setup } from './setup'
import { sheets } from './sheets'
import { sounds } from './sounds'
import { speech } from './speech'
import { stills } from './stills'
import { things } from './things'
import { voices } from './voices'

export const AUTO_STEPS: readonly AutoStep[] = [
  setup,
  series,
  findQuestions,
  askTopic,
  things,
  cast,
  script,
  askVoice,
  voices,
  plan,
  speech,
  sounds,
  rooms,
  sheets,
  reviewSheets,
  reviewScript,
  stills,
  clips,
  finish,
  askMusic,
  music,
  askTextStyle,
  commit,
  complete,
  chronicle,
]
