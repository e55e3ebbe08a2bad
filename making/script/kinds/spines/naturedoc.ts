/*
 * Sets out a nature film as one need, two to four observed behaviours and an outcome. Each
 * behaviour pairs what a camera sees with the hidden reason it works, so picture and narration get
 * separate material.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * All three parts are delivered in the order need, behaviour, outcome, and the last scene delivers
 * the outcome. Only `reason` and the two outer fields are anchored; `seen` may be a general
 * movement, while `reason` must belong to this subject and have at least 20 characters.
 */
export const NATUREDOC_SPINE: StorySpine = {
  id: 'naturedoc',
  promptLabel: 'The animal or place that is observed',
  purpose:
    'A nature documentary is one creature with one problem on one day. Facts become interesting the moment we want to know whether it makes it. No human is ever seen, so none is planned.',
  fields: asked({
    need: anchored(
      'what this animal or place must manage now, in this season, and what it loses if it fails',
    ),
    outcome: anchored(
      'how it ends this time — also when it ends badly — and what that decides for what comes next',
    ),
  }),
  list: {
    key: 'behaviour',
    ask: 'what it does about it, in the order in which a patient camera would see it',
    min: 2,
    max: 4,
    itemFields: asked({
      seen: 'the behaviour as it looks from a distance, with its strongest movement',
      reason: anchored('why it works: the sense, the number or the trick behind it that nobody can see', 20),
    }),
  },
  order: ['need', 'behaviour', 'outcome'],
  mustCover: ['behaviour', 'outcome'],
}
