/*
 * Sets the order in which the steps of a run are carried out and marks those that a single clip
 * needs. Later steps build on what earlier ones leave in the run: finish works on the clips,
 * commit lays the music that was found before it, and complete and chronicle look at the project
 * after the film was written. Moving an entry therefore changes what a step finds.
 */
import type { AutoStep } from '../deps'
import { cast } from './cast'
import { chronicle } from './chronicle'
import { clips } from './clips'
import { commit } from './commit'
import { complete } from './complete'
import { finish } from './finish'
import { format } from './format'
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

/** In their order. What a clip needs is done for it alone when it is made again; everything else of its film stays. */
const STEPS: readonly (readonly [step: AutoStep, needed: 'film' | 'clip'])[] = [
  [setup, 'film'],
  [series, 'film'],
  [findQuestions, 'film'],
  [askTopic, 'film'],
  [things, 'film'],
  [cast, 'film'],
  [script, 'film'],
  [askVoice, 'film'],
  [voices, 'film'],
  [plan, 'film'],
  [format, 'film'],
  [speech, 'film'],
  [sounds, 'film'],
  [rooms, 'film'],
  [sheets, 'film'],
  [reviewSheets, 'film'],
  [reviewScript, 'film'],
  [stills, 'film'],
  [clips, 'clip'],
  [finish, 'clip'],
  [askMusic, 'film'],
  [music, 'film'],
  [askTextStyle, 'film'],
  [commit, 'film'],
  [complete, 'film'],
  [chronicle, 'film'],
]

export const AUTO_STEPS = STEPS.map(([step]) => step)
/**
 * Filtered from the same table, so clips still comes before finish here.
 */
export const CLIP_STEPS = STEPS.flatMap(([step, needed]) => (needed === 'clip' ? [step] : []))
