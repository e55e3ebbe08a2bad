export type Failure = { success: false; error: string }

/** The answer of a host operation that may fail; `Refusal` adds the flags a refusal can carry. */
export type HandlerResult<Answer = unknown, Refusal = unknown> =
  ({ success: true } & Answer) | ({ success: false; error: string; code?: string } & Partial<Refusal>)

/** Like `HandlerResult`, for operations that answer a list: it is there, empty, on failure too. */
export type ListResult<Answer> = ({ success: true } | Failure) & Answer

/** The answer of engines, models and services. */
export type ServiceResult<Answer = unknown, Refusal = unknown> =
  | ({ ok: true } & Answer)
  | ({
      ok: false
      error?: string
      reason?: string
      code?: string
      /** The status code of a server that answered. */
      status?: number | null
    } & Partial<Refusal>)

export function orThrow<Result extends object>(answer: HandlerResult<Result>, failure = '') {
  if (!answer.success) throw new Error(answer.error || failure)
  return answer
}
