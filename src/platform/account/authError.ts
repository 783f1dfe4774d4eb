import { ServerError } from '../../utils/network/serverRequest'

/** What the user reads for each code of the account API. */
const AUTH_ERROR_MESSAGES: ReadonlyMap<string, string> = new Map([
  ['invalid_email', '邮箱格式不正确'],
  ['weak_password', '密码长度需为 8–16 位'],
  ['code_invalid', '验证码无效或已过期'],
  ['invalid_credentials', '邮箱或密码错误'],
  ['account_disabled', '账号已停用'],
  ['email_already_registered', '该邮箱已注册，请直接登录'],
  ['rate_limited', '操作过于频繁，请稍后再试'],
  ['terms_not_accepted', '请先阅读并同意用户协议与隐私政策'],
  ['mail_send_failed', '验证码邮件发送失败，请重试'],
  ['mail_quota_exhausted', '今日验证码额度已用完，请明天再试'],
  ['auth_not_configured', '登录服务暂不可用，请稍后再试'],
  ['unauthorized', '登录已失效'],
  ['invalid_phone', '手机号格式不正确'],
  ['sms_send_failed', '验证码短信发送失败，请重试'],
  ['sms_quota_exhausted', '短信额度已用完，请明日再试'],
  ['sms_phone_daily_limit', '该手机号今日验证码次数已达上限，请明天再试'],
  ['identity_conflict', '该手机号已绑定其他账号'],
  ['identity_not_found', '当前账号未绑定该登录方式'],
  ['provider_not_supported', '暂不支持该登录方式'],
  ['last_identity', '至少保留一种登录方式'],
  ['invalid_nickname', '昵称需为 2–20 个字符'],
])

const FALLBACK_TEXT = '操作失败，请稍后重试'

/** What the user reads about a failed account operation; `context` is the identity it was about. */
export function authErrorMessage(error: unknown, context?: 'email' | 'phone'): string {
  if (!(error instanceof ServerError)) return FALLBACK_TEXT
  if (error.code === 'identity_conflict' && context === 'email') return '该邮箱已绑定其他账号'
  return AUTH_ERROR_MESSAGES.get(error.code) ?? (error.message || FALLBACK_TEXT)
}
