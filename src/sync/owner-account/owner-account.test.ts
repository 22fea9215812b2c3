import { expect, test } from 'vitest'
import { connectedStore, newOwner, storeWithCloud } from '../../../test/cloud/connected-phones'
import { sharedStore } from '../../../test/shared-store'
import { activityLog, addStaff, restart, signInAs, type TestApp } from '../../../test/store'
import { jobs } from '../../app/jobs'
import { setAppClock } from '../../db/clock'
import { suggestEmailFix } from './account-rules'
import { maskOwnerPhone, mergeAccount, newOwnerSession, ownerSessionOf } from './owner-session'

const path = '/api/v1/accounts/auth'
const { phone, password, email } = newOwner

test('an owner registers, confirms the e-mail, and the phone gets its token', async () => {
  const store = await storeWithCloud()
  const { cloud, core } = store
  // linksWork needs both sync switched on and a token, so it stays false in this whole test, even
  // once the token is there.
  expect(await core.ownerAccount.register(newOwner)).toEqual({
    emailConfirmed: false,
    linksWork: false,
  })
  // A phone without a token sends no deviceToken field at all; an extra one would fail this
  // comparison.
  expect(cloud.receivedBy(`POST ${path}/register`)[0]?.body).toEqual({
    ...newOwner,
    client: 'APP',
    deviceName: 'SM-A155F',
    app: 'kos',
  })
  expect(await core.ownerAccount.refresh()).toMatchObject({ emailConfirmed: false })
  cloud.accounts.confirm()
  // The open screen and the app itself ask when the owner comes back from their mail.
  const state = { emailConfirmed: true, linksWork: false }
  // Both calls run through connectPhone at the same time, yet the cloud may see just one request
  // for a token.
  const asked = [core.ownerAccount.refresh(), core.ownerAccount.refresh()]
  expect(await Promise.all(asked)).toEqual([state, state])
  expect(cloud.receivedBy('POST /api/v1/devices/token').map(({ body }) => body)).toEqual([
    {
      deviceId: store.app.device.id,
      model: 'SM-A155F',
      platform: 'android',
      appVersion: '0.3.0',
      app: 'kos',
    },
  ])
  expect(await core.ownerAccount.view()).toMatchObject({
    account: { name: 'Sari Dewi', phoneMasked: '0812-****-7890', email, emailConfirmed: true },
  })
})

test('another phone signs in, by number or by confirmed e-mail', async () => {
  const { cloud } = await connectedStore()
  const second = await storeWithCloud(cloud)
  const state = { emailConfirmed: true, linksWork: false }
  // The spaces are trimmed before sending. A login with an @ goes out as login alone, while a
  // number is sent as login and as phone, which the next sign-in shows.
  expect(await second.core.ownerAccount.signIn(` ${email} `, password)).toEqual(state)
  expect(cloud.receivedBy(`POST ${path}/login`).at(-1)?.body).not.toHaveProperty('phone')
  await second.core.ownerAccount.signOut()
  expect(await second.core.ownerAccount.signIn(phone, password)).toEqual(state)
  expect(cloud.receivedBy(`POST ${path}/login`).at(-1)?.body).toMatchObject({ phone })

  await expect(second.core.ownerAccount.signIn(phone, 'salah')).rejects.toThrow('sandi salah')
  await expect(second.core.ownerAccount.signIn(' ', password)).rejects.toMatchObject({
    code: 'VALIDATION',
  })
})

// Each row spoils one field, because checkNewOwner throws at the first problem it meets. ' S '
// trims to one letter where two are needed, and '7 huruf' has 7 characters where 8 are needed.
test.each([
  [{ name: ' S ' }, 'name'],
  [{ phone: '+65 8123 4567' }, 'phone'],
  [{ email: 'sari@kos' }, 'email'],
  [{ password: '7 huruf' }, 'password'],
  [{ acceptTerms: false }, 'acceptTerms'],
])('a registration with %j is refused before the cloud hears of it', async (typed, field) => {
  const { cloud, core } = await storeWithCloud()
  const sent = core.ownerAccount.register({ ...newOwner, ...typed })
  await expect(sent).rejects.toMatchObject({ code: 'VALIDATION', field })
  expect(cloud.received).toEqual([])
})

test('a registration whose answer was lost is taken up by the next tap', async () => {
  const { cloud, core } = await storeWithCloud()
  // The cloud makes the account, but the phone hears nothing. doOnce remembers 'register' with the
  // e-mail, so when the next try is refused it signs in with the same phone number and password
  // instead.
  cloud.fail(`POST ${path}/register`, { breaks: 'after' })
  await expect(core.ownerAccount.register(newOwner)).rejects.toThrow('Butuh internet untuk masuk')
  await core.ownerAccount.register(newOwner)
  expect((await core.ownerAccount.view()).account).toMatchObject({ email })

  // What went unanswered is remembered per database, so on another phone the same refusal stands
  // as it came.
  const stranger = await storeWithCloud(cloud)
  await expect(stranger.core.ownerAccount.register(newOwner)).rejects.toMatchObject({ status: 409 })
})

test('changes whose answers were lost are known to the next tap, and others refused', async () => {
  const { cloud, core } = await connectedStore()
  const { changeEmail, changePassword, view } = core.ownerAccount
  cloud.fail(`POST ${path}/email`, { breaks: 'after' })
  await expect(changeEmail('Ayu@kos.example', password)).rejects.toThrow('Butuh internet')
  await expect(changeEmail('budi@kos.example', 'salah')).rejects.toThrow('sandi sekarang salah')
  expect(await changeEmail('Ayu@kos.example', password)).toBe(true)
  expect((await view()).account).toMatchObject({ email: 'ayu@kos.example', emailConfirmed: false })

  cloud.fail(`POST ${path}/password`, { breaks: 'after' })
  await expect(changePassword(password, 'kamboja-12')).rejects.toThrow('Butuh internet')
  // After a refusal doOnce tries the wanted password as the present one. 'kenanga-34' was never
  // set, so that fails too and the first error comes out; 'kamboja-12' on the next line is in
  // force already and passes.
  await expect(changePassword(password, 'kenanga-34')).rejects.toThrow('sandi sekarang salah')
  await changePassword(password, 'kamboja-12')
  await core.ownerAccount.signIn(phone, 'kamboja-12')
})

test('a page of the network in between is no sign-in and no news of the account', async () => {
  const { cloud, core } = await connectedStore()
  cloud.fail(`GET ${path}/me`, { answer: { text: '<html>' } })
  // asOwner forgets the session on UNAUTHENTICATED alone, so an unreadable answer leaves the
  // account as it was.
  await expect(core.ownerAccount.refresh()).rejects.toMatchObject({ code: 'ANSWER_UNREADABLE' })
  expect((await core.ownerAccount.view()).account).toMatchObject({ emailConfirmed: true })
  // The password call is content with any answer, as its status tells enough, but a web page must
  // still not count as done.
  cloud.fail(`POST ${path}/password`, { answer: { text: '<html>' } })
  const changed = core.ownerAccount.changePassword(password, 'kamboja-12')
  await expect(changed).rejects.toMatchObject({ code: 'ANSWER_UNREADABLE' })
  cloud.fail(`POST ${path}/login`, { answer: { json: { token: '' } } })
  await expect(core.ownerAccount.signIn(phone, password)).rejects.toThrow('tanpa token')
})

test('a token that could not be had is fetched later, by the app itself', async () => {
  const store = await storeWithCloud()
  const { cloud, core, app } = store
  await core.ownerAccount.register(newOwner)
  cloud.accounts.confirm()
  cloud.fail('POST /api/v1/devices/token', { breaks: 'before' })
  // connectPhone turns the failed request into null, and the refresh still succeeds. Undefined
  // would mean a token of another business and sign the owner out.
  expect(await core.ownerAccount.refresh()).toEqual({ emailConfirmed: true, linksWork: false })
  expect(await core.ownerAccount.view()).toMatchObject({ isConnected: false })
  const again = await restart(store)
  // Stands for the owner coming back to the app: just the jobs marked for that moment are run, and
  // they must fetch the token without a new sign-in.
  for (const { run, onReturn } of jobs(again.app)) if (onReturn) await run()
  expect(await again.app.cloud.apiToken()).toBeTruthy()
  expect(app.errorLog.recentSnapshot()).toEqual([])
})

test('no password, session or token stands anywhere on the phone', async () => {
  const store = await connectedStore()
  const { core, db, app } = store
  // A sign-in that fails comes first, so that a wrong password would be found as well if it were
  // kept.
  await expect(core.ownerAccount.signIn(phone, 'kata-sandi-salah')).rejects.toThrow()
  const secrets = [
    password,
    'kata-sandi-salah',
    ownerSessionOf(app).current!.token,
    (await app.cloud.apiToken())!,
  ]
  const kept = JSON.stringify([
    db.select('SELECT * FROM mobile_meta'),
    db.select('SELECT * FROM settings'),
    activityLog(store),
    await core.ownerAccount.view(),
  ])
  for (const secret of secrets) expect(kept).not.toContain(secret)
})

test('who asks while the session is read shares one reading, and a fresh sign-in stands', async () => {
  const store = await connectedStore()
  const { keystore } = store.app.phone
  const { unwrap } = keystore
  let opened = 0
  const waiting: (() => void)[] = []
  // Holds every opening of the keystore until the test lets it go, which leaves time to save a new
  // session while the old one is still being read.
  keystore.unwrap = async (request) => {
    opened += 1
    await new Promise<void>((resolve) => waiting.push(resolve))
    return unwrap(request)
  }
  // The restarted app has no session in memory yet, so load has to go to the keystore.
  const again = await restart(store)
  const secret = ownerSessionOf(again.app)
  const [first, second] = [secret.load(), secret.load()]
  expect(opened).toBe(1)
  const fresh = newOwnerSession({ token: 'fresh', account: { name: 'Ayu' } })
  await secret.save(fresh)
  for (const go of waiting) go()
  // The readings end after the save. They must give the session saved meanwhile and not put the
  // old one back.
  expect(await Promise.all([first, second])).toEqual([fresh, fresh])
  expect(await secret.load()).toEqual(fresh)
  keystore.unwrap = unwrap
  // One more restart proves that the fresh session was written to storage, not just held in
  // memory.
  expect(await ownerSessionOf((await restart(again)).app).load()).toEqual(fresh)
})

test('a stored session that this phone cannot open is forgotten', async () => {
  const store = await storeWithCloud()
  // Well-formed Base64, but nothing that this phone's keystore has wrapped.
  store.db.writeMeta('owner_session', btoa('from another phone'))
  expect((await store.core.ownerAccount.view()).account).toBeUndefined()
  expect(store.db.readMeta('owner_session')).toBe('')
})

test('another address waits for its own confirmation', async () => {
  const { cloud, core } = await connectedStore()
  expect(await core.ownerAccount.changeEmail(' Ayu@Kos.example ', password)).toBe(true)
  // The answer says just whether mail was sent, so the phone itself notes the address, trimmed and
  // in lower case, and sets emailConfirmed to false.
  expect((await core.ownerAccount.view()).account).toMatchObject({
    email: 'ayu@kos.example',
    emailConfirmed: false,
  })
  cloud.accounts.sendsNoMail = true
  expect(await core.ownerAccount.resendConfirmation()).toBe(false)
  await expect(core.ownerAccount.changeEmail('x@kos.example', 'salah')).rejects.toThrow('salah')
})

test('a new password signs out the other phones, which learn it at their next call', async () => {
  const first = await connectedStore()
  const second = await connectedStore(first.cloud)
  await first.core.ownerAccount.changePassword(password, 'kamboja-12')
  // The phone that made the change keeps its session.
  expect(await first.core.ownerAccount.refresh()).toMatchObject({ emailConfirmed: true })
  await expect(second.core.ownerAccount.refresh()).rejects.toThrow('Masuk lagi')
  expect((await second.core.ownerAccount.view()).account).toBeUndefined()
  // The phone itself stays connected.
  expect(await second.core.ownerAccount.view()).toMatchObject({ isConnected: true })
  // The session was forgotten at the refusal before, so this call stops in asOwner without
  // reaching the cloud.
  await expect(second.core.ownerAccount.refresh()).rejects.toMatchObject({ code: 'NO_ACCOUNT' })
})

test('signing out needs no network here, but everywhere', async () => {
  const { cloud, core, db } = await connectedStore()
  const online = cloud.fail('*', { breaks: 'before' }, { times: Infinity })
  // Here the cloud is asked first and the session forgotten after it agrees, so a failure leaves
  // the owner signed in. signOut does it the other way round and ignores a failing call.
  await expect(core.ownerAccount.signOutEverywhere()).rejects.toThrow('Butuh internet')
  expect((await core.ownerAccount.view()).account).toBeDefined()
  await core.ownerAccount.signOut()
  expect((await core.ownerAccount.view()).account).toBeUndefined()
  expect(db.readMeta('owner_session')).toBe('')
  online()
  await core.ownerAccount.signIn(phone, password)
  await core.ownerAccount.signOutEverywhere()
  expect((await core.ownerAccount.view()).account).toBeUndefined()
})

test('a late refusal of the old session leaves the new one alone', async () => {
  const { cloud, core } = await connectedStore()
  cloud.fail(`GET ${path}/me`, {
    waitMs: 50,
    answer: { status: 401, json: { code: 'UNAUTHENTICATED' } },
  })
  // Not awaited: the sign-in has to replace the session while this refusal is held back for 50 ms.
  // changeSession compares tokens, finds a newer one and leaves it.
  const late = core.ownerAccount.refresh()
  await core.ownerAccount.signIn(phone, password)
  await expect(late).rejects.toMatchObject({ code: 'UNAUTHENTICATED' })
  expect((await core.ownerAccount.view()).account).toMatchObject({ email })
})

test('the account is not for staff', async () => {
  const store = await connectedStore()
  signInAs(store, addStaff(store, 'ADMIN'))
  expect(await store.core.ownerAccount.view()).toMatchObject({ isOffered: false })
  expect((await store.core.ownerAccount.view()).account).toBeUndefined()
  // The role is checked before any promise exists, hence toThrow on a function and not rejects.
  expect(() => store.core.ownerAccount.signOut()).toThrow('Hanya pemilik')
})

const isLedOn = ({ core }: TestApp) => core.kosHome.view().house?.needsOwnerAccount

// Snoozed on 1 March at 03:00, the prompt is quiet until 8 March at 03:00 and is due at exactly
// that moment. A new token ends a snooze early. The prompt stops for good once the phone has both
// a token and a deviceId.
test('the home leads the owner on until the house is shared', async () => {
  const store = await storeWithCloud()
  const { core, cloud } = store
  const { register, refresh, signIn, snoozePrompt } = core.ownerAccount
  setAppClock(() => new Date('2027-03-01T03:00:00Z'))
  expect(isLedOn(store)).toBe(true)
  snoozePrompt()
  expect(isLedOn(store)).toBe(false)
  setAppClock(() => new Date('2027-03-08T03:00:00Z'))
  expect(isLedOn(store)).toBe(true)
  await register(newOwner)
  snoozePrompt()
  cloud.accounts.confirm()
  await refresh()
  // "Nanti" was said of the e-mail.
  expect(isLedOn(store)).toBe(true)

  snoozePrompt()
  // The phone has its token by now, so this refresh requests none and the snooze holds, unlike
  // after the one before.
  await refresh()
  expect(isLedOn(store)).toBe(false)
  setAppClock(() => new Date('2027-03-15T03:00:00Z'))
  const taken = { status: 409, json: { code: 'DEVICE_CODE_TAKEN' } }
  cloud.fail('POST /api/v1/sync/register', { answer: taken })
  await expect(core.sync.switchOn('H1', false)).rejects.toMatchObject({ code: 'DEVICE_CODE_TAKEN' })
  // The second snooze, made on 8 March, has run out, and a refused code leaves the phone without a
  // deviceId.
  expect(isLedOn(store)).toBe(true)
  await core.sync.switchOn('H2', false)
  expect(isLedOn(store)).toBe(false)
  expect(await signIn(phone, password)).toMatchObject({ linksWork: true })

  core.sync.switchOff()
  // Switching off keeps the deviceId, so the prompt stays away, while linksWork turns false
  // because sync is no longer enabled.
  expect(isLedOn(store)).toBe(false)
  expect(await signIn(phone, password)).toMatchObject({ linksWork: false })
})

test('neither staff nor a phone that joined are asked to share the house', async () => {
  const { join } = await sharedStore()
  expect(isLedOn(await join())).toBe(false)
  const store = await connectedStore()
  // Connected but not shared yet: the owner is asked here, so the false after the change to staff
  // comes from the role.
  expect(isLedOn(store)).toBe(true)
  signInAs(store, addStaff(store, 'ADMIN'))
  expect(isLedOn(store)).toBe(false)
})

// The first and last four digits stay, with four stars between them even where just three digits
// are hidden, as in 0812 345 6789. What is no phone number is shown as typed.
test.each([
  ['+62 812-3456-7890', '0812-****-7890'],
  ['0812 3456 789', '0812-****-6789'],
  ['1234567', '1234567'],
])('%s is shown as %s', (typed, shown) => expect(maskOwnerPhone(typed)).toBe(shown))

test.each([
  [' Sari@GMIAL.com ', 'sari@gmail.com'],
  ['sari@gmail.com', undefined],
  ['@gmial.com', undefined],
  ['sari@', undefined],
  ['gmial.com', undefined],
])('for "%s" the form suggests %s', (typed, fix) => expect(suggestEmailFix(typed)).toBe(fix))

// A missing field keeps its old value and an explicit null replaces it. A missing emailConfirmed
// counts as false, so a confirmation has to be stated anew in each answer.
test('what an answer leaves out stays, but for the confirmation', () => {
  const session = newOwnerSession({ token: 't', account: { email, emailConfirmed: true } })
  expect(mergeAccount(session, { name: 'Ayu' })).toMatchObject({ email, emailConfirmed: false })
  expect(mergeAccount(session, { email: null }).email).toBeNull()
})
