/*
 * Sets out a story as four single answers, from the want to the last picture. It has no list, so
 * nothing in it grows with the number of scenes.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * Every field is also a part in `order`, so each answer is meant for a scene. Only the want is
 * anchored; the other three follow from it and need not name the subject themselves.
 */
export const STORY_SPINE: StorySpine = {
  id: 'story',
  promptLabel: 'The idea of the story',
  purpose:
    'A story is somebody who wants something and has to pay for it. Without the want there is nothing to follow, without the price there is nothing to feel.',
  fields: asked({
    want: anchored(
      'who the story follows, and the one thing they want: a thing, a person or a place that a camera can see them reach or lose',
    ),
    obstacle: 'who or what stands in the way, and why one cannot simply walk around it',
    price: 'what they must give up to get it: a choice between two things they both need',
    change: 'the last picture, and what it shows that the first scene could not have shown',
  }),
  order: ['want', 'obstacle', 'price', 'change'],
  mustCover: ['price', 'change'],
}
