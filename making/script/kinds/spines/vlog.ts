/*
 * Sets out a vlog as a plan, what upsets it, the moment worth filming and an opinion to end on.
 * Like the story spine it has no list.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * The fields stand in the same sequence as `order`. Plan and find are anchored, so the start and
 * the best moment must belong to this day and subject.
 */
export const VLOG_SPINE: StorySpine = {
  id: 'vlog',
  promptLabel: 'What the vlog is about',
  purpose:
    'A vlog is a day with somebody who is after something. People come for the plan and stay for how this person takes it when the plan goes wrong.',
  fields: asked({
    plan: anchored('what they set out to do today, and why it has to be today'),
    snag: 'what goes differently than planned: small, real, a little embarrassing',
    find: anchored('the moment that was worth taking the camera along, seen through their eyes'),
    takeaway: 'what they would tell a friend about it tonight — an opinion, not a moral',
  }),
  order: ['plan', 'snag', 'find', 'takeaway'],
  mustCover: ['find', 'takeaway'],
}
