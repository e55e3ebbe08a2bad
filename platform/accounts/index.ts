export { createAccountApi, SERVICE_NAME } from './api'
export type { Account, AccountStorage } from './records'
export { ACCOUNT_PATHS, createAccountService } from './service'
export { createTokenCheck } from './tokenCheck'
