/*
 * Cleans and checks what was typed into the account forms. Callers chain the checks with `??`, so
 * null must mean correct and the first fault is the one shown.
 */
import {
  EMAIL_PATTERN,
  PASSWORD_MAX_LENGTH,
  PASSWORD_MIN_LENGTH,
  PHONE_PATTERN,
} from '../../platform/account/accountRules'

// Each check takes a prepared value and returns what is wrong with it, or null.

const CODE_PATTERN = /^\d{6}$/

export function prepareEmail(typed: string): string {
  return typed.trim().toLowerCase()
}

export function checkEmail(email: string): string | null {
  return EMAIL_PATTERN.test(email) ? null : '请输入正确的邮箱地址'
}

export function checkPhone(phone: string): string | null {
  return PHONE_PATTERN.test(phone) ? null : '请输入正确的手机号'
}

export function checkCode(code: string): string | null {
  return CODE_PATTERN.test(code) ? null : '请输入 6 位验证码'
}

export function checkNewPassword(password: string, confirmation: string): string | null {
  // Both limits are themselves allowed, and a wrong length is reported before a mismatch.
  // Passwords are compared untrimmed, so spaces count.
  if (password.length < PASSWORD_MIN_LENGTH || password.length > PASSWORD_MAX_LENGTH) {
    return '密码长度需为 8–16 位'
  }
  return password === confirmation ? null : '两次输入的密码不一致'
}
