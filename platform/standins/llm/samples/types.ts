/** What a model answers to one kind of question. */
interface SampleAnswer {
  /** Stands in the question. */
  when: string
  answer: string | object
}

/** A whole script, as a model that makes no mistakes writes it. */
export interface ScriptSample {
  brief: {
    prompt: string
    videoTypeId: string
    language: string
    targetSeconds: number
    ratioId: string
    cuts?: boolean
  }
  answers: readonly SampleAnswer[]
}
