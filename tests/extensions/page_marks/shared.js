const greeting = chrome.i18n.getMessage('greeting', 'you')
