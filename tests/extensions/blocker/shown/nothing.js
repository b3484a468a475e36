ran.push('instead of the counter')
