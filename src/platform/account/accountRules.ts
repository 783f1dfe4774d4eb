/** What the account screens ask of their fields before they trouble the server. */
export const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
export const PHONE_PATTERN = /^1[3-9]\d{9}$/
export const PASSWORD_MIN_LENGTH = 8
export const PASSWORD_MAX_LENGTH = 16
export const NICKNAME_MIN_LENGTH = 2
export const NICKNAME_MAX_LENGTH = 20

/** A phone number as it is shown, with its middle hidden. */
export function maskPhone(phone: string): string {
  const number = phone.replace(/^\+86/, '')
  return number.length === 11 ? `${number.slice(0, 3)}****${number.slice(-4)}` : '***'
}
