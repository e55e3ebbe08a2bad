import { randomBytes } from 'node:crypto'

/** Signs the tokens of this start; the account backend gets it too, and with the start it is gone. */
export const sessionSecret = randomBytes(32)
export const SECRET_VARIABLE = 'ZQ_API_SESSION_SECRET'
