import { messageOf } from '@/common/basics'

/** What ended a run, with the step that people look for in the chat. */
export class StepFailure extends Error {
  constructor(
    readonly step: string,
    cause: unknown,
    /** In front of the reason. */
    told = '',
  ) {
    super(`${told}${messageOf(cause)}`, { cause })
    this.name = 'StepFailure'
  }
}
