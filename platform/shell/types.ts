import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Page } from 'puppeteer-core'
import type { WebSocket } from 'ws'

export type RouteHandler = (
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
) => void | Promise<void>

export interface ShellOptions {
  /** The browser profile: page storage, cookies, crash dumps. */
  profileDir: string
  /** The built pages, served at the root of the application's own origin. */
  pagesDir: string
  /** Runs in every page of our origin before its own scripts. */
  pageScript: string
  headless: boolean
  /** Lets a test drive the same windows over a second connection. */
  debugPort?: boolean
  extraArgs?: string[]
  env?: NodeJS.ProcessEnv
}

export interface WindowOptions {
  path: string
  width: number
  height: number
  minWidth?: number
  minHeight?: number
}

export interface ShellWindow {
  readonly page: Page
  readonly closed: boolean
  load(path: string): Promise<void>
  focus(): Promise<void>
  close(): Promise<void>
  onClosed(listener: () => void): void
}

export interface Shell {
  /** The address of our pages, the same at every start, so that page storage lasts. */
  readonly origin: string
  /** Answers requests below a path of our origin; the caller has already been checked. */
  route(prefix: string, handler: RouteHandler): void
  onSocket(path: string, accept: (socket: WebSocket, request: IncomingMessage) => void): void
  openWindow(options: WindowOptions): Promise<ShellWindow>
  /** Ends the browser with all its windows and the origin's server. */
  stop(): Promise<void>
  onStopped(listener: () => void): void
}
