const { declarativeNetRequest: rules } = chrome
const of = (promise) => promise.catch((error) => error.message)

/** As the person switches it in the blocker's panel. */
const steps = {
  async letSiteThrough() {
    const rule = {
      id: 1,
      priority: 9,
      action: { type: 'allowAllRequests' },
      condition: { requestDomains: ['127.0.0.1'], resourceTypes: ['main_frame'] },
    }
    await rules.updateDynamicRules({ addRules: [rule] })
    return [
      (await rules.getDynamicRules()).length,
      await of(rules.updateDynamicRules({ addRules: [rule] })),
      await rules.isRegexSupported({ regex: '(a+)+' }),
    ]
  },
  async blockPictures() {
    await rules.updateDynamicRules({ removeRuleIds: [1] })
    await rules.updateEnabledRulesets({ enableRulesetIds: ['pictures'], disableRulesetIds: ['ads'] })
    return rules.getEnabledRulesets()
  },
}
chrome.runtime.onMessage.addListener((name, _, respond) => {
  steps[name]().then(respond, (error) => respond(error.stack))
  return true
})
