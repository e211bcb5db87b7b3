// What the page does about lines that die, phones that sleep and the like: all that takes too long
// or happens too seldom to wait for it in a real browser. PhonesTest.cpp runs it.
const fs = require('fs');
for (const file of fs.readdirSync(__dirname + '/page')) require('./page/' + file);
