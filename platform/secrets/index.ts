export { openSecretStore, type SecretStore } from './store'
