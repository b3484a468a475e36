window.ofExtension = 'page'
