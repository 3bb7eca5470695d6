// SPDX-License-Identifier: UNLICENSED
pragma solidity ^0.8.0;

/// A token whose code is installed without running a constructor: its first three fields are written directly
/// to the node's storage, so their order matters. Anyone can mint.
/// With `needsZeroReset`, an allowance can only be changed to or from zero, and `transfer` returns nothing, like
/// the real USDT. While `refusesTransfers` isn't 0, `transfer` moves nothing, returns false and succeeds.
contract Token {
    string public name;
    string public symbol;
    uint8 public decimals;
    uint256 public totalSupply;
    mapping(address => uint256) public balanceOf;
    mapping(address => mapping(address => uint256)) public allowance;
    bool public needsZeroReset;
    uint256 public refusesTransfers;

    event Transfer(address indexed from, address indexed to, uint256 value);
    event Approval(address indexed owner, address indexed spender, uint256 value);

    function mint(address to, uint256 value) external {
        totalSupply += value;
        balanceOf[to] += value;
        emit Transfer(address(0), to, value);
    }

    function transfer(address to, uint256 value) external returns (bool) {
        if (refusesTransfers != 0) return false;
        move(msg.sender, to, value);
        if (needsZeroReset) assembly { return(0, 0) }
        return true;
    }

    function transferFrom(address from, address to, uint256 value) external returns (bool) {
        require(allowance[from][msg.sender] >= value, "ERC20: insufficient allowance");
        allowance[from][msg.sender] -= value;
        move(from, to, value);
        return true;
    }

    function approve(address spender, uint256 value) external returns (bool) {
        require(!needsZeroReset || value == 0 || allowance[msg.sender][spender] == 0);
        allowance[msg.sender][spender] = value;
        emit Approval(msg.sender, spender, value);
        return true;
    }

    function move(address from, address to, uint256 value) private {
        require(balanceOf[from] >= value, "ERC20: transfer amount exceeds balance");
        balanceOf[from] -= value;
        balanceOf[to] += value;
        emit Transfer(from, to, value);
    }
}
