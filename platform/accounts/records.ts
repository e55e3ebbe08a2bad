export interface Hashed {
  salt: string
  hash: string
}

/** A code that proves an address; only its hash is kept. */
interface IssuedCode extends Hashed {
  expiresAt: number
  triesLeft: number
  usedAt?: number
}

export type CodePurpose = 'VERIFY_EMAIL' | 'PASSWORD_RESET'

export interface Account {
  id: string
  email: string
  displayName: string
  isVerified: boolean
  password: Hashed
  createdAt: number
  passwordChangedAt: number
  codes: Partial<Record<CodePurpose, IssuedCode>>
  /** When codes were sent, of the last day. */
  sentAt: number[]
}

/** Where the accounts live between two starts. */
export interface AccountStorage {
  /** An empty list when there are none yet; fails when they can't be read. */
  read(): Promise<Account[]>
  write(accounts: Account[]): Promise<void>
}

/** A refusal in the words of the sign-in protocol. */
export class ProtocolError extends Error {
  readonly status: number
  constructor(message: string, status = 400) {
    super(message)
    this.status = status
  }
}
