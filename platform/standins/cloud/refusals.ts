/*
 * Holds the status and JSON body with which each paid service turns a request down. Three
 * situations have fixed answers, while a wrong order is a function that builds its answer from the
 * fault found in the fields. Small helpers give each service's bodies their shape, and all of them
 * end in `refused`. The routes look at the key before the order, so a request with both wrong gets
 * the answer about the key.
 */
import type { Fault } from './checks'

/**
 * Has the same `status` and `json` as an answer of the cloud, so the routes can return it
 * unchanged.
 */
export interface Refused {
  status: number
  json: unknown
}

/**
 * The routes detect a wrong key themselves. They count neither credit nor speed, so the other two
 * have to be queued as refusals.
 */
type Situation = 'wrongKey' | 'noCredit' | 'tooMany'

/**
 * Extending the record makes all three situations compulsory for each service, beside the function
 * for wrong orders.
 */
interface Words extends Record<Situation, Refused> {
  wrongOrder(fault: Fault): Refused
}

const refused = (status: number, json: unknown): Refused => ({ status, json })

/**
 * Here `detail` is a string, in `invalid` a list and in `elevenlabs` an object, so code that reads
 * these errors must handle all three.
 */
const detail = (status: number, text: string) => refused(status, { detail: text })
/** Of services that check their orders by one well-known library. */
const invalid = ({ field, message }: Fault) =>
  refused(422, { detail: [{ loc: ['body', field], msg: message, type: 'value_error' }] })

/**
 * `param` stays null unless a wrong order names its field. The type is the same throughout, so
 * `code` tells the refusals apart.
 */
const openai = (status: number, code: string, message: string, param: string | null = null) =>
  refused(status, { error: { message, type: 'invalid_request_error', param, code } })
const stability = (status: number, name: string, message: string) =>
  refused(status, { id: 'a1b2', name, errors: [message] })
/**
 * The inner `status` is a word, not the HTTP number. It matters because a wrong key and a lack of
 * credit both come as 401.
 */
const elevenlabs = (status: number, code: string, message: string) =>
  refused(status, { detail: { status: code, message } })
const heygen = (status: number, code: string, message: string) =>
  refused(status, { error: { code, message } })
/**
 * The numeric code decides what happened: missing credit and too many requests are both 429, but
 * carry 1102 and 1302. Success has code 0 in the routes.
 */
const kling = (status: number, code: number, message: string) =>
  refused(status, { code, message, request_id: 'a1b2' })
/**
 * The parameter bears the name of the body's key, so one number serves as HTTP status and as part
 * of the JSON.
 */
const sync = (statusCode: number, message: string) => refused(statusCode, { statusCode, message })

/** How each service refuses, in its own words. */
export const WORDS = {
  fal: {
    wrongKey: detail(401, 'Authentication is required to access this application.'),
    noCredit: detail(
      403,
      'User is locked. Reason: Exhausted balance. Top up your balance at fal.ai/dashboard/billing.',
    ),
    tooMany: detail(429, 'Too many requests'),
    wrongOrder: invalid,
  },
  kling: {
    wrongKey: kling(401, 1002, 'Authorization is invalid'),
    noCredit: kling(429, 1102, 'Account balance not enough'),
    tooMany: kling(429, 1302, 'API request too fast, exceeds the platform rate limit'),
    // This body has no place for the field, so only the message is passed on.
    wrongOrder: ({ message }) => kling(400, 1201, message),
  },
  runway: {
    wrongKey: refused(401, { error: 'The API key provided was not valid.' }),
    noCredit: refused(400, { error: 'You do not have enough credits to run this task.' }),
    tooMany: refused(429, { error: 'Too many requests' }),
    // The field becomes a path of one step, so a fault in `ratio` gives ['ratio'].
    wrongOrder: ({ field, message }) =>
      refused(400, { error: 'Validation of body failed', issues: [{ path: [field], message }] }),
  },
  bfl: {
    wrongKey: detail(403, 'Not authenticated - Invalid Authentication'),
    noCredit: detail(402, 'Insufficient credits. Please add more credits at api.bfl.ai.'),
    tooMany: detail(429, 'Rate limit exceeded: you have 24 active tasks.'),
    wrongOrder: invalid,
  },
  openai: {
    wrongKey: openai(401, 'invalid_api_key', 'Incorrect API key provided: sk-****.'),
    noCredit: openai(
      429,
      'insufficient_quota',
      'You exceeded your current quota, please check your plan and billing details.',
    ),
    tooMany: openai(429, 'rate_limit_exceeded', 'Rate limit reached for images per minute. Limit: 5/1min.'),
    // The field goes last, into `param`; the size '100x100' gives the message "Invalid size
    // '100x100'."
    wrongOrder: ({ field, message }) => openai(400, 'invalid_value', message, field),
  },
  stability: {
    wrongKey: stability(401, 'unauthorized', 'authorization: invalid or missing header value'),
    noCredit: stability(402, 'payment_required', 'You lack sufficient credits to make this request.'),
    tooMany: stability(429, 'rate_limit_exceeded', 'You have exceeded the rate limit of 150 requests.'),
    wrongOrder: ({ message }) => stability(400, 'bad_request', message),
  },
  assemblyai: {
    wrongKey: refused(401, { error: 'Authentication error, API token missing/invalid' }),
    noCredit: refused(400, { error: 'Your current account balance is negative. Please top up to continue.' }),
    tooMany: refused(429, { error: 'Too many requests' }),
    wrongOrder: ({ message }) => refused(400, { error: message }),
  },
  elevenlabs: {
    wrongKey: elevenlabs(401, 'invalid_api_key', 'Invalid API key'),
    noCredit: elevenlabs(401, 'quota_exceeded', 'This request exceeds your quota of 10000.'),
    tooMany: elevenlabs(429, 'too_many_concurrent_requests', 'Too many concurrent requests.'),
    wrongOrder: invalid,
  },
  heygen: {
    wrongKey: heygen(401, 'unauthorized', 'Invalid API key'),
    noCredit: heygen(402, 'insufficient_credit', 'Insufficient credit. Please upgrade your plan.'),
    tooMany: heygen(429, 'rate_limited', 'Too many requests'),
    wrongOrder: ({ message }) => heygen(400, 'invalid_parameter', message),
  },
  sync: {
    wrongKey: sync(401, 'Unauthorized'),
    noCredit: sync(402, 'Insufficient credits'),
    tooMany: sync(429, 'Too many requests'),
    wrongOrder: ({ message }) => sync(400, message),
  },
  cloudinary: {
    wrongKey: refused(401, { error: { message: 'Upload preset must be whitelisted for unsigned uploads' } }),
    noCredit: refused(420, { error: { message: 'Usage quota exceeded' } }),
    tooMany: refused(420, {
      error: { message: 'Rate Limit Exceeded. Limit of 500 api operations reached.' },
    }),
    // All four bodies nest the message alike, and both limits share 420, so only the text
    // separates them.
    wrongOrder: ({ message }) => refused(400, { error: { message } }),
  },
} satisfies Record<string, Words>

/**
 * `satisfies` checks the table but keeps its exact keys; an annotation as Record<string, Words>
 * would widen this type to string. Pollinations is not among the keys and is never refused by
 * `refusalOf`. Cloudinary is, but has no key place, so only its orders are checked.
 */
export type PaidService = keyof typeof WORDS

/** Where each service takes its key, and what stands before it. */
export const KEY_PLACES: Readonly<Partial<Record<PaidService, readonly [header: string, before: string]>>> = {
  fal: ['authorization', 'Key '],
  kling: ['authorization', 'Bearer '],
  runway: ['authorization', 'Bearer '],
  bfl: ['x-key', ''],
  openai: ['authorization', 'Bearer '],
  stability: ['authorization', 'Bearer '],
  assemblyai: ['authorization', ''],
  elevenlabs: ['xi-api-key', ''],
  heygen: ['x-api-key', ''],
  sync: ['x-api-key', ''],
}
