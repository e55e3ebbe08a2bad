/**
 * An answer without what the model has thought to itself, which some servers leave in front of it: with or without the
 * tag that begins it, and all of the answer when its space ran out before anything was said.
 */
export const withoutThoughts = (answer: string): string =>
  answer.replace(/^[\s\S]*?<\/think>\s*/i, '').replace(/^\s*<think>[\s\S]*/i, '')
