import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import type { CaptchaProof } from '@/shared/endpoints/sign-in'
import { computed, ref, watch } from 'vue'
import { isEmailAddress, isPassword, isPhoneNumber, isSmsCode } from './account-rules'

/** Account login types, numbered as the service expects. */
export const AccountTab = { PHONE: 1, EMAIL: 2, SMS: 3 } as const
export type AccountTab = (typeof AccountTab)[keyof typeof AccountTab]

interface Options {
  /** Resolves with undefined if the user cancels. */
  verify: () => Promise<CaptchaProof | undefined>
  onSignedIn: () => void
}

/** The account form: phone or e-mail in the first field, password or SMS code in the second. */
export function useAccountLogin({ verify, onSignedIn }: Options) {
  const { t, tFamily } = useI18n()
  const { after } = useTimers()

  const emptyForm = () => ({ mobile: '', email: '', password: '', code: '' })
  const form = ref(emptyForm())
  const curTab = ref<AccountTab>(AccountTab.PHONE)
  /** Each field's error. An empty string marks the field without a message. */
  const errorTips1 = ref<string>()
  const errorTips2 = ref<string>()
  /** The request itself failed, so editing either field clears both errors. */
  const requestError = ref(false)
  /** The login request is pending. */
  const isSigningIn = ref(false)
  /** Seconds until another code can be asked for. */
  const countDown = ref<number>()

  const canLogin = computed(() => {
    const { mobile, email, password, code } = form.value
    if (curTab.value === AccountTab.SMS) return isPhoneNumber(mobile) && isSmsCode(code)
    const named = curTab.value === AccountTab.EMAIL ? isEmailAddress(email) : isPhoneNumber(mobile)
    return named && isPassword(password)
  })

  function chooseTab(tab: AccountTab): void {
    curTab.value = tab
    form.value = emptyForm()
    errorTips1.value = errorTips2.value = undefined
  }

  function clearError(field: 1 | 2): void {
    if (field === 1 || requestError.value) errorTips1.value = undefined
    if (field === 2 || requestError.value) errorTips2.value = undefined
  }

  // A field may have had the focus when its error was set, so editing clears it too.
  watch([() => form.value.mobile, () => form.value.email], () => clearError(1))
  watch([() => form.value.password, () => form.value.code], () => clearError(2))

  function checkAccount(): void {
    const { mobile, email } = form.value
    if (mobile && !isPhoneNumber(mobile)) errorTips1.value = t('index.entercorrectmobile')
    if (email && !isEmailAddress(email)) errorTips1.value = t('index.entercorrectemail')
  }

  function checkPassword(): void {
    const { password } = form.value
    if (password && !isPassword(password)) errorTips2.value = t('index.enterpasswordmoredan')
  }

  async function signIn(): Promise<void> {
    if (!canLogin.value) return
    const proof = curTab.value === AccountTab.SMS ? { hcaptchaToken: '' } : await verify()
    if (!proof) return
    const { mobile: phoneNumber, ...fields } = form.value
    const type = curTab.value
    isSigningIn.value = true
    const reply = await callService('POST', API.account_login, { type, phoneNumber, ...fields, ...proof })
    isSigningIn.value = false
    if (reply.ok) onSignedIn()
    // On another tab the error would be about fields that nobody has filled in.
    else if (type === curTab.value) showFailure(reply)
  }

  function showFailure(failure: CallFailure): void {
    if (failure.reason === 'refused') {
      errorTips2.value = failure.code === 50046 ? t('index.codeerror') : reasonOf(failure)
      return
    }
    requestError.value = true
    const unreachable = failure.reason === 'unreachable' || failure.reason === 'timeout'
    if (!unreachable) errorTips1.value = ''
    errorTips2.value = t(unreachable ? 'index.networkerr' : 'index.accountpasswprdnotmatch')
  }

  async function sendCode(): Promise<void> {
    const phoneNumber = form.value.mobile
    if (!isPhoneNumber(phoneNumber)) {
      errorTips1.value = t(phoneNumber ? 'index.entercorrectmobile' : 'index.mobilerequired')
      return
    }
    const proof = await verify()
    if (!proof) return
    const reply = await callService('POST', API.code_send, { phoneNumber, email: '', ...proof })
    if (reply.ok) countFrom(60)
    else if (reply.reason !== 'refused') console.error('code_send:', reply.message)
    else if (curTab.value === AccountTab.SMS)
      errorTips2.value = reply.details?.resultCode ? t('index.captchasenttoooften') : reasonOf(reply)
  }

  /** Two slow requests may both succeed: the later one restarts the countdown. */
  let stopCounting = () => {}
  function countFrom(seconds: number): void {
    stopCounting()
    countDown.value = seconds
    stopCounting = after(1000, () => (seconds > 0 ? countFrom(seconds - 1) : (countDown.value = undefined)))
  }

  const reasonOf = ({ code, msg }: CallFailure) => msg || tFamily('code', code ?? '') || String(code)

  return {
    form,
    curTab,
    errorTips1,
    errorTips2,
    isSigningIn,
    countDown,
    canLogin,
    chooseTab,
    clearError,
    checkAccount,
    checkPassword,
    signIn,
    sendCode,
  }
}
