import { jsonOrNull } from '@/common/basics'
import { platformReason } from '@/common/reasons'
import { type HttpAnswer, type HttpRequest, readText, sendOnline } from '@/host/ground/http'
import type { Credentials, SignIn, Tokens } from './types'

const WITHIN_MS = 60_000

/** `ZQ_PUBLISHING_BASE` names a server that answers for all platforms, each below the name of its host. */
export function platformAddress(address: string): string {
  const base = process.env.ZQ_PUBLISHING_BASE?.trim().replace(/\/+$/, '')
  const { host, pathname, search } = new URL(address)
  return base ? `${base}/${host}${pathname}${search}` : address
}

/** The platform's own words go to the log. */
export function refused(label: string, said: string, status?: number): Error {
  console.warn(`[social] ${label} refused${status ? ` (${status})` : ''}:`, said.slice(0, 2000))
  return new Error(platformReason(label, said, status))
}

export const refusalOf = async (label: string, answer: HttpAnswer): Promise<Error> =>
  refused(label, await readText(answer, 1024 ** 2), answer.status)

interface Question extends Pick<HttpRequest, 'headers' | 'signal' | 'method'> {
  token?: string
  form?: Record<string, string>
  json?: unknown
}

/** Asks a platform and answers its JSON; a refusal is put into words. */
export async function ask<Answer>(label: string, address: string, question: Question = {}): Promise<Answer> {
  const { token, form, json, headers, ...request } = question
  const body = form
    ? new URLSearchParams(form).toString()
    : json === undefined
      ? undefined
      : JSON.stringify(json)
  const type = form ? 'application/x-www-form-urlencoded' : 'application/json; charset=UTF-8'
  const answer = await sendOnline({
    method: body === undefined ? 'GET' : 'POST',
    ...request,
    url: platformAddress(address),
    body,
    headers: {
      ...(body === undefined ? {} : { 'Content-Type': type }),
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...headers,
    },
    within: WITHIN_MS,
  })
  const said = await readText(answer)
  const value = jsonOrNull<Answer & { error?: unknown }>(said || '{}')
  // Some refuse a sign-in with a status that is good; taken as an answer, it would cost the one that is kept.
  if (!answer.isOk || !value || typeof value.error === 'string') throw refused(label, said, answer.status)
  return value
}

/** What became of a film that has arrived. Whoever gets no answer to that knows nothing, least of all that it failed. */
export async function look<Answer>(question: Promise<Answer>, signal: AbortSignal): Promise<Answer | null> {
  try {
    return await question
  } catch (error) {
    signal.throwIfAborted()
    console.warn('[social] no word of a film:', error)
    return null
  }
}

export const withQuery = (address: string, query: Record<string, string>) =>
  `${address}?${new URLSearchParams(query)}`

export interface TokenAnswer {
  access_token: string
  refresh_token?: string
  expires_in?: number
}

/** Not every renewal brings a new refresh token: then the earlier one goes on. */
export const tokensOf = (answer: TokenAnswer, earlier?: Tokens): Tokens => ({
  access: answer.access_token,
  refresh: answer.refresh_token ?? earlier?.refresh,
  expiresAt: answer.expires_in ? Date.now() + answer.expires_in * 1000 : undefined,
})

/** That the user has agreed on the platform's own page. */
export const proofOf = ({ code, verifier, redirectUri }: Omit<SignIn, keyof Credentials>) => ({
  code,
  code_verifier: verifier,
  redirect_uri: redirectUri,
  grant_type: 'authorization_code',
})
