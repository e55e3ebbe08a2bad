/*
 * Offers the model a tool that has a whole film made and turns the outcome into a result or a
 * refusal. The work itself is done by `runAuto`, which the caller hands in; the tool checks the
 * prompt, lets one order through and sorts the ways in which it can end.
 */
import { textIn } from '@/common/basics'
import { type RunTool, refuse } from '@/making/agent'
import type { RunOutcome } from '@/making/runs'
import { ORDER_INPUT } from './orderFields'

interface Surroundings {
  reminder?: string
  /** `asked` is what the model wants of the film beside its subject. */
  runAuto(order: { prompt: string; asked: Record<string, unknown> }): Promise<RunOutcome>
}

export function generateVideoTool({ reminder, runAuto }: Surroundings): RunTool {
  // Lives as long as this tool object, so a new request needs a newly built tool.
  let isCalled = false
  return {
    name: 'generate_video',
    description: [
      'Generate a COMPLETE video from a text brief into the open timeline: script, AI-GENERATED clips, narration,',
      'subtitles. Use it only when the user wants a video made from nothing (new AI footage) and has no footage of',
      'their own for it. Never use it to edit, re-cut or change a video the user already has. It shows the user a',
      'cost card first and waits for approval; it may return `declined` or `cancelled`: then stop and tell the user.',
      'After success the timeline has changed, so call list_state before any further edit. Call it at most once per',
      'user request. It takes minutes.',
    ].join(' '),
    input: {
      prompt: {
        type: 'string',
        description:
          "What the video is about, in the user's own words and language. Include tone and audience if they said so.",
      },
      ...ORDER_INPUT,
    },
    required: ['prompt'],
    reminder,
    async run(_, input) {
      const prompt = textIn(input.prompt) || refuse('prompt is required')
      if (isCalled) refuse('generate_video was already called for this request; answer the user now')
      // Set before the wait, so a second call is refused even while the first film is still being
      // made. A call without a prompt does not use up the one order, but a declined or failed film
      // does.
      isCalled = true
      const result = await runAuto({ prompt, asked: input })
      // Comes before the check for `cancelled`, because a declined run can carry that outcome too
      // and the model would be told the wrong reason.
      if (result.declined) refuse('the user declined the cost estimate')
      if (result.outcome === 'cancelled') refuse('the run was cancelled')
      // A run that failed after 5 applied clips goes on as a success with its error as the first
      // warning; one that failed with 0 is refused.
      const { appliedCount = 0, summary, warnings = [], error } = result
      // A film that lacks a clip is there all the same.
      if (result.outcome !== 'done' && !appliedCount) refuse(error || 'video generation failed')
      return {
        applied: appliedCount,
        ...(summary ? { summary } : {}),
        warnings: error ? [error, ...warnings] : warnings,
        note: [
          'The timeline changed. Call list_state before editing it.',
          'Above 0, `startS` says that the film begins behind clips that were there: where it is another version of',
          'one of these films, in another language perhaps, say that both are there and offer to delete the old one.',
        ].join(' '),
      }
    },
  }
}
