/*
 * Carries out the requests of the account protocol on a list of accounts in memory. An operation
 * reads loose fields, finds its account by token, address or code, changes it in place and returns
 * the fields of the answer; a refusal is thrown as a `ProtocolError`. Hashing is awaited, and
 * other requests may run meanwhile, so the order of checks, waits and changes matters. Nothing
 * here writes to storage.
 */
import { randomUUID } from 'node:crypto'
import { issueCode, redeemCode } from './codes'
import { hashSecret, matchesSecret } from './hashing'
import { type Account, type CodePurpose, ProtocolError } from './records'
import type { Sessions } from './sessions'

type Fields = Record<string, unknown>

export interface Context {
  /**
   * The live list: `signUp` and `remove` change it in place, so a copy would lose their work.
   */
  accounts: Account[]
  sessions: Sessions
  now: () => number
  /** Counts wrong passwords of an address; fails when there were too many. */
  guard: { check(email: string): void; failed(email: string): void; passed(email: string): void }
}

type Operation = (fields: Fields, context: Context) => Promise<Fields>

/**
 * Whatever isn't a string counts as empty, so the checks that follow refuse it instead of failing
 * on its type.
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const emailOf = (fields: Fields) => text(fields.email).trim().toLowerCase()
const byEmail = ({ accounts }: Context, email: string) => accounts.find((account) => account.email === email)

/**
 * The token yields only an id; the account is looked up each time because it may have been deleted
 * since.
 */
function signedIn(fields: Fields, { accounts, sessions }: Context): Account {
  const id = sessions.accountId(fields.idToken)
  const account = accounts.find((entry) => entry.id === id)
  if (!account) throw new ProtocolError('USER_NOT_FOUND')
  return account
}

/**
 * Tells nothing from too little: '' is missing, 'abc12' with its five characters is weak, six are
 * enough.
 */
function checkPassword(password: string): string {
  if (!password) throw new ProtocolError('MISSING_PASSWORD')
  if (password.length < 6) throw new ProtocolError('WEAK_PASSWORD : Password should be at least 6 characters')
  return password
}

/**
 * A refused password throws before anything has changed. Sessions are closed last, so a caller
 * that wants to keep the person signed in must open a new one afterwards.
 */
async function setPassword(account: Account, password: string, { sessions, now }: Context) {
  account.password = await hashSecret(checkPassword(password))
  account.passwordChangedAt = now()
  sessions.close(account.id)
}

/**
 * Picks its fields by name, which keeps the password hash and the codes out of it.
 */
const profile = (account: Account) => ({
  localId: account.id,
  email: account.email,
  displayName: account.displayName,
})

const signUp: Operation = async (fields, context) => {
  const email = emailOf(fields)
  // Only the rough form counts: one @ with something on both sides and no spaces, so 'a@b' passes.
  if (!/^[^\s@]+@[^\s@]+$/.test(email)) throw new ProtocolError('INVALID_EMAIL')
  // Checked before hashing, so a password that is refused costs no derivation.
  const password = checkPassword(text(fields.password))
  const now = context.now()
  const hashed = await hashSecret(password)
  // After the wait: two requests at once must not make two accounts.
  if (byEmail(context, email)) throw new ProtocolError('EMAIL_EXISTS')
  const account: Account = {
    id: randomUUID(),
    email,
    displayName: text(fields.displayName),
    isVerified: false,
    password: hashed,
    createdAt: now,
    passwordChangedAt: now,
    codes: {},
    sentAt: [],
  }
  context.accounts.push(account)
  return { ...profile(account), ...context.sessions.open(account) }
}

const signInWithPassword: Operation = async (fields, context) => {
  const email = emailOf(fields)
  // Comes before the password is compared, so a blocked address is refused even with the right
  // one.
  context.guard.check(email)
  const account = byEmail(context, email)
  // The comparison stands first so that it also runs without an account. An unknown address and a
  // wrong password then take the same way and get the same answer.
  if (!(await matchesSecret(text(fields.password), account?.password)) || !account) {
    context.guard.failed(email)
    throw new ProtocolError('INVALID_LOGIN_CREDENTIALS')
  }
  context.guard.passed(email)
  return { ...profile(account), registered: true, ...context.sessions.open(account) }
}

const lookup: Operation = async (fields, context) => {
  const account = signedIn(fields, context)
  const { email, displayName } = account
  return {
    users: [
      {
        ...profile(account),
        emailVerified: account.isVerified,
        providerUserInfo: [{ providerId: 'password', federatedId: email, rawId: email, email, displayName }],
        passwordUpdatedAt: account.passwordChangedAt,
        createdAt: String(account.createdAt),
        lastLoginAt: String(context.now()),
      },
    ],
  }
}

/** Codes name their account, since six digits alone are not unique. */
function codeParts(oobCode: unknown): [email: string, code: string] {
  const [, email = '', code = ''] = /^(.*)\/(\d{6})$/.exec(text(oobCode)) ?? []
  return [email.toLowerCase(), code]
}

const update: Operation = async (fields, context) => {
  // Here the code takes the place of the id token, so an address can be confirmed without being
  // signed in.
  if (fields.oobCode !== undefined) {
    const [email, code] = codeParts(fields.oobCode)
    const account = byEmail(context, email)
    await redeemCode(account, 'VERIFY_EMAIL', code, context.now())
    // `redeemCode` throws when there is no account, so there is one here.
    account!.isVerified = true
    return { ...profile(account!), emailVerified: true }
  }
  const account = signedIn(fields, context)
  // A name left out stays as it is, while an empty one clears it.
  if (fields.displayName !== undefined) account.displayName = text(fields.displayName)
  if (fields.password !== undefined) await setPassword(account, text(fields.password), context)
  // Must come after `setPassword`, which closes all sessions of the account: opened earlier, the
  // new one would be closed with them.
  const tokens = fields.returnSecureToken || fields.password ? context.sessions.open(account) : {}
  return { ...profile(account), emailVerified: account.isVerified, ...tokens }
}

const remove: Operation = async (fields, context) => {
  const account = signedIn(fields, context)
  context.sessions.close(account.id)
  // Nothing is awaited since the account was found, so it is still in the list and the index can't
  // be -1.
  context.accounts.splice(context.accounts.indexOf(account), 1)
  return {}
}

/** There is no mail server here: the answer carries the code, and the application shows it. */
const sendOobCode: Operation = async (fields, context) => {
  const purpose = fields.requestType as CodePurpose
  if (purpose !== 'VERIFY_EMAIL' && purpose !== 'PASSWORD_RESET') throw new ProtocolError('INVALID_REQ_TYPE')
  // With a token the session decides whose code it is, and an address sent along is ignored.
  const account = fields.idToken ? signedIn(fields, context) : byEmail(context, emailOf(fields))
  if (!account) throw new ProtocolError('EMAIL_NOT_FOUND')
  return { email: account.email, oobCode: await issueCode(account, purpose, context.now()) }
}

const resetPassword: Operation = async (fields, context) => {
  const [email, code] = codeParts(fields.oobCode)
  const account = byEmail(context, email)
  // Before the code is redeemed, so that a password that is too short doesn't use the code up and
  // the person can try again with it.
  if (fields.newPassword !== undefined) checkPassword(text(fields.newPassword))
  await redeemCode(account, 'PASSWORD_RESET', code, context.now())
  await setPassword(account!, text(fields.newPassword), context)
  // Reported as after a successful sign-in, so that earlier wrong passwords don't count against
  // the new one.
  context.guard.passed(email)
  // Whoever has the code has read what was sent to the address.
  account!.isVerified = true
  return { email, requestType: 'PASSWORD_RESET' }
}

/** By the last part of the protocol's address. */
export const OPERATIONS: Readonly<Record<string, Operation>> = {
  'accounts:signUp': signUp,
  'accounts:signInWithPassword': signInWithPassword,
  'accounts:lookup': lookup,
  'accounts:update': update,
  'accounts:delete': remove,
  'accounts:sendOobCode': sendOobCode,
  'accounts:resetPassword': resetPassword,
}
