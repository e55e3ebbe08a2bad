/*
 * Sets out a lesson as a wrong belief, two to five steps that build on one another, and a new case
 * the viewer solves alone. The goal is asked for as well, but it steers the plan and is no part
 * that a scene delivers.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * `goal` is missing from `order` on purpose of the structure: scenes run from misconception
 * through steps to transfer. The examples carry a minimum of 20 characters, so a bare word cannot
 * stand in for a case with real things and numbers.
 */
export const LESSON_SPINE: StorySpine = {
  id: 'lesson',
  promptLabel: 'The question the lesson answers',
  purpose:
    'A lesson leaves one person able to do or explain something they could not before. What is never used in the lesson is not learnt.',
  fields: asked({
    goal: anchored('what the viewer can do or explain afterwards, as an action someone could be tested on'),
    misconception: anchored('what most people believe about it instead, and why that seems so right'),
    transfer: anchored('a new case, not among the examples, that the viewer can now solve alone'),
  }),
  list: {
    key: 'steps',
    ask: 'the steps of understanding, each of which needs the one before it',
    min: 2,
    max: 5,
    itemFields: asked({
      idea: 'the one idea of this step, in words a twelve-year-old uses',
      example: anchored(
        'the case on which it can be SEEN: real things, real numbers, no "for instance a value"',
        20,
      ),
    }),
  },
  order: ['misconception', 'steps', 'transfer'],
  mustCover: ['steps', 'transfer'],
}
